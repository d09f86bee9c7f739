import type { ReadonlySignal } from "@preact/signals";
import type { TarvixTorrentMetadata } from "../../../shared/torrent_status.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

/** Sizes in bytes. */
export interface TorrentStorageStatus {
  /** Null where the platform can't tell. */
  readonly freeBytes: number | null;
  readonly reservedBytes: number;
  readonly minFreeSpaceBytes: number;
}

export interface NewTorrentTask {
  readonly source: string;
  readonly sourceVerified?: boolean;
  readonly displayName?: string | null;
  readonly downloadDirectory?: string | null;
  readonly metadata?: TarvixTorrentMetadata | null;
  /** Empty or missing for all. */
  readonly selectedFileIndexes?: ReadonlySet<number>;
  readonly sequentialDownload?: boolean;
  readonly startNow?: boolean;
}

/** The queue of torrent downloads, as its screens and the library see it. */
export interface TorrentDownloads {
  /** The newest first. */
  readonly tasks: ReadonlySignal<readonly TorrentDownloadTask[]>;
  restoreTorrentTasks(): Promise<void>;
  addTorrentTask(task: NewTorrentTask): Promise<TorrentDownloadTask>;
  torrentStorageStatus(directory?: string | null): Promise<TorrentStorageStatus>;
  resolveMetadata(source: string, signal?: AbortSignal): Promise<TarvixTorrentMetadata>;
  findTorrentTaskForSource(source: string): Promise<TorrentDownloadTask | null>;
  pauseTorrentTask(id: string): Promise<void>;
  pauseAllTorrentTasks(): Promise<void>;
  resumeTorrentTask(id: string): Promise<void>;
  cancelTorrentTask(id: string): Promise<void>;
  removeTorrentTask(id: string, options: { deleteFiles: boolean }): Promise<void>;
  clearTorrentTasks(directory: string): Promise<void>;
  /**
   * Where a finished file lies now: a path, or the address of a document. Null when it isn't finished; one that is gone
   * is to be downloaded again.
   */
  validateCompletedTorrentFile(id: string, fileIndex: number): Promise<string | null>;
  /** The player is done with this torrent, given by its source or its task's id. */
  releasePlayerFromTorrentTask(sourceOrId: string): Promise<void>;
}

declare module "../../../services/registry.ts" {
  interface Services {
    torrentDownloads: TorrentDownloads;
  }
}
