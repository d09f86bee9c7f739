/*
 * Finds the address to play for a torrent by trying the cheapest answer first. The settings are
 * merged and pointed at the queue's folder, then a finished copy, a running session and a new
 * session are tried in that order. The signal is checked again after each wait on the engine, so
 * an abort in between starts nothing.
 */
import { find } from "../../services/registry.ts";
import { mergedTorrentConfiguration } from "../settings/global_configuration.ts";
import { globalSettings } from "../settings/global_settings.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import { findReusableDownload } from "./completed_download.ts";
import { withFolderOfQueuedTorrent } from "./folder_of_queued_torrent.ts";
import type { TorrentStreamListener } from "./torrent_streams.ts";

interface OpenTorrentOptions extends TorrentStreamListener {
  readonly startMs: number;
  /** Aborted: no session is started any more. */
  readonly signal: AbortSignal;
}

/** What to open in place of a torrent: a finished copy, a session that runs, or a new one. */
export async function openTorrentStream(
  source: TarvixDataSource,
  { startMs, signal, ...listener }: OpenTorrentOptions,
): Promise<string> {
  const settings = mergedTorrentConfiguration(await globalSettings.load(), source.torrentConfiguration);
  // Must come before the search for a finished copy, which reads the folder from this
  // configuration.
  const torrentConfiguration = await withFolderOfQueuedTorrent({ url: source.url, torrentConfiguration: settings });
  const finished = await findReusableDownload({ url: source.url, torrentConfiguration });
  if (finished) return finished.location;
  const streams = find("torrentStreams");
  signal.throwIfAborted();
  const joined = await streams.joinTorrentStream(source.url, torrentConfiguration);
  if (joined !== null) return joined;
  signal.throwIfAborted();
  await streams.stopTorrentSession();
  signal.throwIfAborted();
  // A start of 0 or less is passed on as null, 90000 as it is.
  const position = startMs > 0 ? startMs : null;
  return streams.startTorrentStream(source.url, torrentConfiguration, { ...listener, position, duration: null });
}
