import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";

export const torrentTaskStates = [
  "queued",
  "waitingForPlayer",
  "waitingForConnection",
  "resolvingMetadata",
  "downloading",
  "paused",
  "completed",
  "failed",
  "cancelled",
] as const;
export type TarvixTorrentDownloadTaskState = (typeof torrentTaskStates)[number];

/** One background download of a torrent. Sizes in bytes, times in milliseconds since the epoch. */
export interface TorrentDownloadTask {
  readonly id: string;
  /** As the user gave it: a magnet link, an address or the path of a .torrent file. */
  readonly source: string;
  readonly displayName: string;
  readonly identityKey: string;
  /** Names its folder in `downloadDirectory`. */
  readonly storageKey: string;
  /** A path, or the address of a granted folder. */
  readonly downloadDirectory: string;
  readonly state: TarvixTorrentDownloadTaskState;
  readonly createdAt: number;
  readonly updatedAt: number;
  /** Empty until they are known. */
  readonly files: readonly TarvixTorrentFile[];
  /** Empty for all. */
  readonly selectedFileIndexes: ReadonlySet<number>;
  readonly sequentialDownload: boolean;
  readonly currentFileIndex: number | null;
  readonly completedFileIndexes: ReadonlySet<number>;
  readonly downloadPaths: ReadonlyMap<number, string>;
  readonly fileDownloadedBytes: ReadonlyMap<number, number>;
  readonly downloadedBytes: number;
  readonly totalBytes: number;
  /** A second. */
  readonly downloadSpeedBytes: number;
  readonly connectedSeeders: number;
  readonly connectedLeechers: number;
  readonly knownPeers: number;
  readonly errorMessage: string | null;
}
