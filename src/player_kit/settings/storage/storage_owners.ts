/** What the player's storage needs of the torrent engine and its queue of downloads. Sizes in bytes. */
export interface TorrentStorage {
  torrentCacheSize(): Promise<number>;
  /** What was used longest ago goes first; the torrent that streams stays. Answers what is left. */
  pruneTorrentCacheToLimit(limit: number): Promise<number>;
  /** Ends the session that streams; fails when it doesn't end. Answers what became free. */
  clearTorrentCache(): Promise<number>;
  /** Stops the whole queue, and forgets what isn't kept in another folder than this one, which is to be cleared. */
  clearTorrentTasks(directory: string): Promise<void>;
  showTorrentDownloads(): void;
}

/** What the player's storage needs of the downloads from the web. */
export interface WebDownloadStorage {
  /** Names of the folders that running downloads will put their films into. */
  foldersInUse(): readonly string[];
  /** Forgets the finished downloads whose folder is gone. */
  forgetRemovedDownloads(): Promise<void>;
}

declare module "../../../services/registry.ts" {
  interface Services {
    torrentStorage: TorrentStorage;
    webDownloadStorage: WebDownloadStorage;
  }
}
