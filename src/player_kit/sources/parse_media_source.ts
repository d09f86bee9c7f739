/*
 * Turns a typed or picked text into a data source. The name, or else the last part of the address,
 * decides between a torrent and plain media, and for plain media also the format. A web address
 * then becomes a network source and anything else a file. Torrent bytes are first written to the
 * temporary folder, so that the source can point to a path; their digest serves as the key by
 * which the torrent is remembered.
 */
import { platform } from "../../platform/index.ts";
import { digestOf } from "../../shared/bytes/digest_of.ts";
import { percentDecoded, webAddress } from "../../shared/web_address.ts";
import { ExplainedError, pick } from "../../ui_kit/index.ts";
import { defaultBuffering, type TarvixNetworkBufferingConfiguration } from "./buffering.ts";
import { createDataSource, networkDataSource, type TarvixDataSource } from "./data_source.ts";
import { seriesKeyOfName } from "./episode_names.ts";
import { fileExtension, type TarvixVideoFormat, withoutQuery } from "./source_kinds.ts";
import { defaultTorrentOptions } from "./torrent_options.ts";

export interface ParseMediaSourceOptions {
  /** The name of what was picked, when its address doesn't tell. */
  readonly name?: string | null;
  /**
   * When null, a torrent takes the buffering of the template, and other media the default.
   */
  readonly buffering?: TarvixNetworkBufferingConfiguration | null;
  /** The content of a picked .torrent file. */
  readonly torrentBytes?: Uint8Array | null;
  /** Gives torrents its options. */
  readonly template?: TarvixDataSource | null;
}

/** What to play, from a text that somebody typed or picked: an address, a path or a magnet link. */
export async function parseMediaSource(text: string, options: ParseMediaSourceOptions = {}): Promise<TarvixDataSource> {
  const { name = null, buffering = null, torrentBytes = null, template = null } = options;
  const url = text.trim();
  if (url === "") throw new ExplainedError(pick("La dirección está vacía.", "Media source cannot be empty."));
  const isMagnet = url.toLowerCase().startsWith("magnet:");
  // Lowered only for comparing; the address itself keeps its case. A blank name counts as none.
  const lowerName = withoutQuery((name?.trim() ? name : lastSegment(url)).toLowerCase());
  // Decoded after the query is cut off, so an encoded question mark in a name doesn't end it.
  const titleKey = seriesKeyOfName(percentDecoded(lowerName));

  if (!isMagnet && !torrentBytes?.length && !lowerName.endsWith(".torrent")) {
    const format: TarvixVideoFormat | null = lowerName.endsWith(".m3u8")
      ? "hls"
      : lowerName.endsWith(".mpd")
        ? "dash"
        : null;
    const bufferingConfiguration = buffering ?? defaultBuffering;
    if (webAddress(url)) return { ...networkDataSource(url, bufferingConfiguration, format), titleKey };
    return createDataSource({
      type: "file",
      url,
      bufferingConfiguration,
      videoFormat: format,
      videoExtension: fileExtension(lowerName),
      titleKey,
    });
  }

  const torrent = torrentBytes?.length ? await keepTorrentFile(torrentBytes) : { url, memoryKey: null };
  // A template hands on its torrent options except the file index and subfolder, which are reset
  // because they belong to its own torrent. A magnet link gets no memory key, as there is no file
  // to digest.
  return createDataSource({
    type: "torrent",
    url: torrent.url,
    memoryKey: torrent.memoryKey ?? (isMagnet ? null : await keyOfTorrentAt(url)),
    bufferingConfiguration: buffering ?? template?.bufferingConfiguration ?? defaultBuffering,
    torrentConfiguration: {
      ...(template?.torrentConfiguration ?? defaultTorrentOptions),
      fileIndex: -1,
      downloadSubfolder: null,
    },
    ...(template && {
      volumeBoost: template.volumeBoost,
      notificationConfiguration: template.notificationConfiguration,
    }),
  });
}

async function keepTorrentFile(bytes: Uint8Array) {
  const { directories, files } = platform();
  const digest = digestOf("SHA-256", bytes);
  // Named after the content: picking the same torrent again writes the same file instead of
  // another one.
  const url = `${directories.temporary}/selected_${digest}.torrent`;
  await files.write(url, bytes, { flush: true });
  return { url, memoryKey: `torrent:${digest}` };
}

/** Null for an address, and for a path where nothing is: the torrent engine will say so. */
async function keyOfTorrentAt(path: string): Promise<string | null> {
  if (/^https?:/i.test(path)) return null;
  const bytes = await platform()
    .files.read(path)
    .catch(() => null);
  // The same form of key as for picked bytes, so opening the kept file by its path finds the same
  // memory.
  return bytes && `torrent:${digestOf("SHA-256", bytes)}`;
}

function lastSegment(address: string): string {
  // A plain path such as "/films/film.mpd" doesn't parse and is used whole; a web address loses
  // its query here.
  const path = URL.parse(address)?.pathname ?? address;
  return path.split(/[\\/]/).findLast((part) => part !== "") ?? address;
}
