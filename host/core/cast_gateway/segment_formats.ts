import { type HlsPlaylist, readHls } from "../../../src/shared/hls/read_hls.ts";
import type { SegmentFormats } from "./exposed_film.ts";
import type { PlaylistText } from "./hls/hls_film.ts";
import type { OriginText } from "./origin.ts";

export interface PlaylistReader {
  readPlaylist(url: string): Promise<PlaylistText>;
  /** Its first bytes. */
  readStart(url: string): Promise<OriginText>;
}

const packetBytes = 188;

/** What the segments of an HLS film are, by the names that receivers know: some have to be told. */
export async function findSegmentFormats(root: PlaylistText, reader: PlaylistReader): Promise<SegmentFormats> {
  const first = readHls(root.text, root.url);
  const [variant] = first.variants;
  const video = await formatOf(await firstMedia(first, reader), reader);
  // With its own sound, if that comes by itself
  const audio = first.renditions.find(({ type, group }) => type === "AUDIO" && group === variant?.audioGroup)?.url;
  const sound = audio ? await formatOf(await readMedia(audio, reader), reader) : video;
  return {
    hlsSegmentFormat: sound,
    hlsVideoSegmentFormat: video === "ts" ? "mpeg2_ts" : video === "fmp4" ? video : "",
  };
}

/** Fails when the origin gives playlists, but not what they name. */
export async function readFirstSegment(root: PlaylistText, reader: PlaylistReader): Promise<void> {
  const [segment] = (await firstMedia(readHls(root.text, root.url), reader)).segments;
  if (segment?.url) await reader.readStart(segment.url);
}

async function firstMedia(first: HlsPlaylist, reader: PlaylistReader): Promise<HlsPlaylist> {
  const address = first.variants[0]?.url;
  return address ? readMedia(address, reader) : first;
}

async function readMedia(address: string, reader: PlaylistReader): Promise<HlsPlaylist> {
  const { text, url } = await reader.readPlaylist(address);
  return readHls(text, url);
}

/** "" when nothing tells. */
async function formatOf({ segments }: HlsPlaylist, reader: PlaylistReader): Promise<string> {
  const [first] = segments;
  if (first?.beginning) return "fmp4";
  if (!first?.url) return "";
  const extension = /\.(\w+)$/.exec(new URL(first.url).pathname)?.[1]?.toLowerCase() ?? "";
  if (["ts", "aac", "ac3", "mp3"].includes(extension)) return extension;
  // Encrypted segments say nothing
  if (first.encryption === "AES-128") return "ts";
  return formatOfBytes((await reader.readStart(first.url)).bytes);
}

function formatOfBytes(bytes: Buffer): string {
  if (bytes[0] === 0x47 && (bytes[packetBytes] ?? 0x47) === 0x47) return "ts";
  if (/^(ftyp|styp|moof|sidx|moov)$/.test(bytes.toString("latin1", 4, 8))) return "fmp4";
  const isPackedSound = bytes.toString("latin1", 0, 3) === "ID3" || (bytes[0] === 0xff && (bytes[1]! & 0xf6) === 0xf0);
  return isPackedSound ? "aac" : "";
}
