import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

/* What follows from the fields of a task. Sizes in bytes. */

type Selection = Pick<TorrentDownloadTask, "selectedFileIndexes">;

export function isFileSelected({ selectedFileIndexes }: Selection, index: number): boolean {
  return selectedFileIndexes.size === 0 || selectedFileIndexes.has(index);
}

export function selectedFiles(task: Selection & Pick<TorrentDownloadTask, "files">): readonly TarvixTorrentFile[] {
  return task.selectedFileIndexes.size === 0
    ? task.files
    : task.files.filter(({ index }) => task.selectedFileIndexes.has(index));
}

export function selectedBytes(files: readonly TarvixTorrentFile[], selectedFileIndexes: ReadonlySet<number>): number {
  return selectedFiles({ files, selectedFileIndexes }).reduce((sum, { length }) => sum + length, 0);
}

type FileProgress = Pick<TorrentDownloadTask, "completedFileIndexes" | "fileDownloadedBytes">;

export function downloadedBytesOf({ index, length }: TarvixTorrentFile, task: FileProgress): number {
  const reported = task.fileDownloadedBytes.get(index) ?? (task.completedFileIndexes.has(index) ? length : 0);
  return Math.min(length, Math.max(0, reported));
}

/** 0 to 1. */
export function taskProgress({ downloadedBytes, totalBytes }: TorrentDownloadTask): number {
  return totalBytes < 1 ? 0 : Math.min(1, Math.max(0, downloadedBytes / totalBytes));
}
