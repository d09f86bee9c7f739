/*
 * Pure functions that derive answers from a task's fields: whether it is active, which files are
 * chosen, and how many bytes those have or still lack. They change nothing they are given, and
 * `withoutFile` works on copies. The byte sums and the completion check all go through
 * `selectedFiles`, so the rule for an empty selection is kept in `isFileSelected` alone.
 */
import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import type { TarvixTorrentDownloadTaskState, TorrentDownloadTask } from "./torrent_download_task.ts";

type Selection = Pick<TorrentDownloadTask, "selectedFileIndexes">;

const activeStates: readonly TarvixTorrentDownloadTaskState[] = [
  "queued",
  "waitingForPlayer",
  "waitingForConnection",
  "resolvingMetadata",
  "downloading",
];

/** Whether it runs, or will without anybody asking for it. */
export function isActive({ state }: TorrentDownloadTask): boolean {
  return activeStates.includes(state);
}

export function isFileSelected({ selectedFileIndexes }: Selection, index: number): boolean {
  return selectedFileIndexes.size === 0 || selectedFileIndexes.has(index);
}

export function selectedFiles(task: Selection & Pick<TorrentDownloadTask, "files">): TarvixTorrentFile[] {
  return task.files.filter(({ index }) => isFileSelected(task, index));
}

/** Of the chosen ones; an empty selection stands for all. */
export function selectedBytes(files: readonly TarvixTorrentFile[], selectedFileIndexes: ReadonlySet<number>): number {
  return selectedFiles({ files, selectedFileIndexes }).reduce((sum, { length }) => sum + length, 0);
}

export function selectedDownloadedBytes(
  task: TorrentDownloadTask,
  bytesPerFile: ReadonlyMap<number, number> = task.fileDownloadedBytes,
): number {
  // A count reported for a file wins over its completion mark; without a count, a completed file
  // counts whole and another as 0. Each is held between 0 and the file's length, so 120 reported
  // for a file of 100 adds 100.
  return selectedFiles(task).reduce((sum, { index, length }) => {
    const bytes = bytesPerFile.get(index) ?? (task.completedFileIndexes.has(index) ? length : 0);
    return sum + Math.min(length, Math.max(0, bytes));
  }, 0);
}

/** 0 to 1. */
export function taskProgress({ totalBytes, downloadedBytes }: TorrentDownloadTask): number {
  // A total of 0 would otherwise divide by zero.
  return totalBytes < 1 ? 0 : Math.min(1, Math.max(0, downloadedBytes / totalBytes));
}

export function fileAt({ files }: TorrentDownloadTask, index: number): TarvixTorrentFile | null {
  return files.find((file) => file.index === index) ?? null;
}

/** False while the files aren't known. */
export function allSelectedFilesCompleted(task: TorrentDownloadTask): boolean {
  const files = selectedFiles(task);
  // `every` holds for an empty list, hence the check of the length.
  return files.length > 0 && files.every(({ index }) => task.completedFileIndexes.has(index));
}

type FileRecords = "completedFileIndexes" | "downloadPaths" | "fileDownloadedBytes" | "downloadedBytes";

/** What the task has when one of its files is gone. */
export function withoutFile(task: TorrentDownloadTask, index: number): Pick<TorrentDownloadTask, FileRecords> {
  const completedFileIndexes = new Set(task.completedFileIndexes);
  const downloadPaths = new Map(task.downloadPaths);
  const fileDownloadedBytes = new Map(task.fileDownloadedBytes);
  for (const known of [completedFileIndexes, downloadPaths, fileDownloadedBytes]) known.delete(index);
  const left = { completedFileIndexes, downloadPaths, fileDownloadedBytes };
  // Summed over the reduced maps, so the lost file no longer counts: of two finished files with
  // 100 and 38 bytes, losing the first leaves 38.
  return { ...left, downloadedBytes: selectedDownloadedBytes({ ...task, ...left }) };
}
