/*
 * Finds the subtitles stored along with a torrent's video. The kind of download directory decides
 * the way: a SAF path goes through the record of the completed download, any other is searched as
 * a folder named after the storage key.
 */
import { errorText, log } from "../../shared/log.ts";
import { fileNameOfPath, type TarvixTorrentFile } from "../../shared/torrent_status.ts";
import type { TorrentDownloadTask } from "../../torrents/engine/tasks/torrent_download_task.ts";
import { isSafStoragePath } from "../settings/download_directory.ts";
import { discoverSubtitlesInDirectory } from "../subtitles/discover_subtitles.ts";
import type { TarvixSubtitlesSource } from "../subtitles/subtitle_source.ts";
import { findCompletedSafDownload } from "./completed_download.ts";

/** Those that lie anywhere in the folder of the torrent; none when it can't be read. */
export async function discoverTorrentFileSubtitles(
  { downloadDirectory, storageKey }: Pick<TorrentDownloadTask, "downloadDirectory" | "storageKey">,
  { name }: Pick<TarvixTorrentFile, "name">,
): Promise<readonly TarvixSubtitlesSource[]> {
  try {
    // Both branches await inside the try; a promise returned as it is would reject past the catch
    // instead of giving an empty list.
    return isSafStoragePath(downloadDirectory)
      ? ((await findCompletedSafDownload(downloadDirectory, storageKey))?.subtitles ?? [])
      : await discoverSubtitlesInDirectory(`${downloadDirectory}/${storageKey}`, fileNameOfPath(name));
  } catch (error) {
    log(`Unable to discover local torrent subtitles: ${errorText(error)}`);
    return [];
  }
}
