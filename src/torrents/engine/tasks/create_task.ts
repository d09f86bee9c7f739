/*
 * Builds the first record of a download from what the user asked for and what is already known of
 * the torrent. Unless told otherwise it is queued at once and not sequential.
 */
import { noTorrentPeers } from "../../../shared/torrent_status.ts";
import { defaultTorrentDisplayName, torrentFolderName } from "./task_folders.ts";
import { selectedBytes } from "./task_values.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";
import type { NewTorrentTask } from "./torrent_downloads.ts";

type Wanted = NewTorrentTask & Pick<TorrentDownloadTask, "selectedFileIndexes">;
type Known = Pick<TorrentDownloadTask, "id" | "identityKey" | "downloadDirectory" | "files"> & { readonly now: number };

/** A task of which nothing is downloaded yet. */
export function createTask(wanted: Wanted, { now, ...known }: Known): TorrentDownloadTask {
  const { source, selectedFileIndexes, startNow = true, sequentialDownload = false } = wanted;
  // `||` rather than `??`: a name of blanks only is trimmed to nothing and must also give way to
  // the default.
  const displayName = wanted.displayName?.trim() || defaultTorrentDisplayName(source);
  return {
    ...known,
    source,
    displayName,
    storageKey: torrentFolderName(displayName, known.identityKey),
    state: startNow ? "queued" : "paused",
    createdAt: now,
    updatedAt: now,
    selectedFileIndexes,
    sequentialDownload,
    currentFileIndex: null,
    completedFileIndexes: new Set(),
    downloadPaths: new Map(),
    fileDownloadedBytes: new Map(),
    downloadedBytes: 0,
    totalBytes: selectedBytes(known.files, selectedFileIndexes),
    ...noTorrentPeers,
    errorMessage: null,
  };
}
