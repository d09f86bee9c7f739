/*
 * Points a torrent's configuration at the folder of its queued download, and asks for the complete
 * torrent. A torrent outside the queue, or a lookup that fails, leaves the configuration as it
 * was, so playback doesn't depend on the queue.
 */
import { errorText, log } from "../../shared/log.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import type { TarvixTorrentConfiguration } from "../sources/torrent_options.ts";
import { torrentQueue } from "./torrent_streams.ts";

/** A torrent that is being downloaded plays from the folder that it is written to. */
export async function withFolderOfQueuedTorrent({
  url,
  torrentConfiguration,
}: Pick<TarvixDataSource, "url" | "torrentConfiguration">): Promise<TarvixTorrentConfiguration> {
  try {
    const task = await torrentQueue()?.findTorrentTaskForSource(url);
    if (!task) return torrentConfiguration;
    const folder = { downloadDirectory: task.downloadDirectory, downloadSubfolder: task.storageKey };
    // The folder is spread last so that it replaces the configured one.
    return { ...torrentConfiguration, ...folder, downloadCompleteTorrents: true };
  } catch (error) {
    log(`Unable to attach queued torrent: ${errorText(error)}`);
    return torrentConfiguration;
  }
}
