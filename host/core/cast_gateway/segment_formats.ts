import { playlistLines } from "../../../src/shared/hls_lines.ts";
import type { SegmentFormats } from "./exposed_film.ts";
import type { PlaylistText } from "./hls/hls_film.ts";
import { isMasterPlaylist } from "./hls/master_playlist.ts";
import { attributesOf } from "./hls/playlist_lines.ts";
import type { OriginText } from "./origin.ts";

export interface PlaylistReader {
  readPlaylist(url: string): Promise<PlaylistText>;
  /** Its first bytes. */
  readStart(url: string): Promise<OriginText>;
}

const packetBytes = 188;

/** What the segments of an HLS film are, by the names that receivers know: some have to be told. */
export async function findSegmentFormats(root: PlaylistText, reader: PlaylistReader): Promise<SegmentFormats> {
  const variant = isMasterPlaylist(root.text) ? firstVariant(root) : null;
  const media = variant === null ? root : await reader.readPlaylist(variant.video);
  const video = await formatOf(media, reader);
  const sound = variant?.audio ? await formatOf(await reader.readPlaylist(variant.audio), reader) : video;
  return {
    hlsSegmentFormat: sound,
    hlsVideoSegmentFormat: video === "ts" ? "mpeg2_ts" : video === "fmp4" ? video : "",
  };
}

/** Fails when the origin gives playlists, but not what they name. */
export async function readFirstSegment(root: PlaylistText, reader: PlaylistReader): Promise<void> {
  const variant = isMasterPlaylist(root.text) ? firstVariant(root) : null;
  const segment = firstAddress(variant === null ? root : await reader.readPlaylist(variant.video));
  if (segment !== null) await reader.readStart(segment.href);
}

function firstAddress({ text, url }: PlaylistText): URL | null {
  const first = [...playlistLines(text)].find((line) => !line.startsWith("#"));
  return first === undefined ? null : new URL(first, url);
}

/** With its own sound, if that comes by itself. */
function firstVariant({ text, url }: PlaylistText): { video: string; audio: string | null } | null {
  const lines = [...playlistLines(text)];
  const at = lines.findIndex((line) => line.startsWith("#EXT-X-STREAM-INF:"));
  const address = lines.slice(at + 1).find((line) => !line.startsWith("#"));
  if (at < 0 || address === undefined) return null;
  const group = attributesOf(lines[at]!).get("AUDIO");
  const sounds = lines.filter((line) => line.startsWith("#EXT-X-MEDIA:")).map(attributesOf);
  const uri = sounds.find((sound) => sound.get("TYPE") === "AUDIO" && sound.get("GROUP-ID") === group)?.get("URI");
  return { video: new URL(address, url).href, audio: uri ? new URL(uri, url).href : null };
}

/** "" when nothing tells. */
async function formatOf(playlist: PlaylistText, reader: PlaylistReader): Promise<string> {
  const { text } = playlist;
  if (text.includes("#EXT-X-MAP:")) return "fmp4";
  const address = firstAddress(playlist);
  if (address === null) return "";
  const extension = /\.(\w+)$/.exec(address.pathname)?.[1]?.toLowerCase() ?? "";
  if (["ts", "aac", "ac3", "mp3"].includes(extension)) return extension;
  // Encrypted segments say nothing
  if (/#EXT-X-KEY:.*METHOD=AES-128/.test(text)) return "ts";
  return formatOfBytes((await reader.readStart(address.href)).bytes);
}

function formatOfBytes(bytes: Buffer): string {
  if (bytes[0] === 0x47 && (bytes[packetBytes] ?? 0x47) === 0x47) return "ts";
  if (/^(ftyp|styp|moof|sidx|moov)$/.test(bytes.toString("latin1", 4, 8))) return "fmp4";
  const isPackedSound = bytes.toString("latin1", 0, 3) === "ID3" || (bytes[0] === 0xff && (bytes[1]! & 0xf6) === 0xf0);
  return isPackedSound ? "aac" : "";
}
