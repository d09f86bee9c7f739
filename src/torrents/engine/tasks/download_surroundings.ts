import type { DownloadDirectories } from "../complete_copy.ts";

/** Sizes in bytes, times in milliseconds. */
export interface TorrentDownloadSettings {
  /** Without it nothing new begins. */
  readonly enabled: boolean;
  /** Whether what ran when the application ended goes on by itself. */
  readonly autoResumeOnLaunch: boolean;
  readonly maxConcurrentDownloads: number;
  readonly maxCache: number;
  readonly maxTotalCache: number;
  readonly minFreeSpace: number;
  readonly initialBuffer: number;
  readonly lookAhead: number;
  readonly metadataTimeout: number;
}

/** What the queue needs of the player and the application. */
export interface DownloadSurroundings extends DownloadDirectories {
  loadSettings(): Promise<{
    readonly torrentDownloads: TorrentDownloadSettings;
    readonly downloadDirectory: string | null;
  }>;
  isTorrentUri(text: string): boolean;
  /** Null where it can't be told. */
  freeDiskSpace(path: string): Promise<number | null>;
  /** One text for each folder, by whichever name it is called. */
  readableStoragePath(path: string): Promise<string>;
  forgetMediaMemory(ids: readonly string[]): Promise<void>;
  showTorrentDownloads(): void;
}
