/*
 * Collects the ids of a task's files from the torrent itself and from where each file was saved.
 */
import {
  deviceMediaId,
  libraryAliasIds,
  torrentFileMediaId,
  torrentMediaAliasIds,
} from "../../../shared/media_identities.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

/** Everything under which the player may remember something of a task's files. */
export function torrentMediaIds(task: TorrentDownloadTask): string[] {
  // Files can still be empty while paths or completed indexes are known; the set keeps an index in
  // several from repeating.
  const indexes = new Set([
    ...task.files.map(({ index }) => index),
    ...task.downloadPaths.keys(),
    ...task.completedFileIndexes,
  ]);
  return [...indexes].flatMap((index) => {
    const place = task.downloadPaths.get(index)?.trim();
    const ofPlace = place ? [deviceMediaId(place), ...libraryAliasIds(place)] : [];
    return [torrentFileMediaId(index, task), ...torrentMediaAliasIds(index, task), ...ofPlace];
  });
}
