/*
 * Finds the subtitles that belong to one file of a torrent, in the task's storage folder. The kind
 * of download directory decides how that folder is searched.
 */
import { isSafStoragePath } from "../../../player/settings/download_directory.ts";
import { discoverSubtitlesInDirectory } from "../../../player/subtitles/discover_subtitles.ts";
import type { TarvixSubtitlesSource } from "../../../player/subtitles/subtitle_source.ts";
import { findCompletedSafDownload } from "../../../player/torrent/completed_download.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

/** Those that lie in the folder of the torrent; none when it can't be read. */
export async function discoverTorrentFileSubtitles(
  { downloadDirectory, storageKey }: TorrentDownloadTask,
  { name }: TarvixTorrentFile,
): Promise<readonly TarvixSubtitlesSource[]> {
  try {
    // Both branches are awaited inside the try; a promise returned as it is would reject past the
    // catch below.
    return isSafStoragePath(downloadDirectory)
      ? ((await findCompletedSafDownload(downloadDirectory, storageKey))?.subtitles ?? [])
      : await discoverSubtitlesInDirectory(`${downloadDirectory}/${storageKey}`, name);
  } catch (error) {
    // A failed search ends in a log line and an empty list, so the caller can go on without these
    // subtitles.
    log(`Unable to discover local torrent subtitles: ${errorText(error)}`);
    return [];
  }
}
