import type { TarvixTorrentFile } from "../../shared/torrent_status.ts";
import type { TorrentDownloadTask } from "../../torrents/engine/tasks/torrent_download_task.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { discoverSubtitlesInDirectory } from "../subtitles/discover_subtitles.ts";

/** Those that lie anywhere in the folder of the torrent; none when it can't be read. */
export function discoverTorrentFileSubtitles(
  { downloadDirectory, storageKey }: Pick<TorrentDownloadTask, "downloadDirectory" | "storageKey">,
  { name }: Pick<TarvixTorrentFile, "name">,
): Promise<readonly TarvixSubtitlesSource[]> {
  const folder = downloadDirectory.startsWith("content://") ? encodeURIComponent(storageKey) : storageKey;
  return discoverSubtitlesInDirectory(`${downloadDirectory}/${folder}`, name);
}
