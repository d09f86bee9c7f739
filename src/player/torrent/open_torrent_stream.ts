import { find } from "../../services/registry.ts";
import { mergedTorrentConfiguration } from "../settings/global_configuration.ts";
import { globalSettings } from "../settings/global_settings.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import type { TarvixTorrentConfiguration } from "../sources/torrent_options.ts";
import type { TarvixTorrentMetadata, TarvixTorrentProgress } from "./torrent_status.ts";

export interface TorrentStreamListener {
  onMetadata?(metadata: TarvixTorrentMetadata): void;
  onProgress?(progress: TarvixTorrentProgress): void;
}

/** What the player needs of the torrent engine. Addresses are local ones that take byte ranges. */
export interface TorrentStreams {
  /** The path of a whole copy that is already there; null when there is none. */
  findReusableDownload(url: string, directory: string | null, subfolder: string | null): Promise<string | null>;
  /** The address of a session that already serves this torrent with such options; null when there is none. */
  joinTorrentStream(url: string, options: TarvixTorrentConfiguration): Promise<string | null>;
  stopTorrentSession(): Promise<void>;
  startTorrentStream(
    url: string,
    options: TarvixTorrentConfiguration,
    session: TorrentStreamListener & { startMs: number | null },
  ): Promise<string>;
}

declare module "../../services/registry.ts" {
  interface Services {
    torrentStreams: TorrentStreams;
  }
}

/** What to open in place of a torrent: a finished copy, a session that runs, or a new one. */
export async function openTorrentStream(
  source: TarvixDataSource,
  { startMs = 0, ...listener }: TorrentStreamListener & { startMs?: number } = {},
): Promise<string> {
  const streams = find("torrentStreams");
  const options = mergedTorrentConfiguration(await globalSettings.load(), source.torrentConfiguration);
  const existing =
    (await streams.findReusableDownload(source.url, options.downloadDirectory, options.downloadSubfolder)) ??
    (await streams.joinTorrentStream(source.url, options));
  if (existing !== null) return existing;
  await streams.stopTorrentSession();
  return streams.startTorrentStream(source.url, options, { ...listener, startMs: startMs > 0 ? startMs : null });
}
