import { dashStart } from "../../../src/shared/dash/dash_start.ts";
import { isHls } from "../../../src/shared/hls/hls_lines.ts";
import { readHls } from "../../../src/shared/hls/read_hls.ts";
import type { MediaInfo } from "../media_info.ts";

/** How much of a file `classify` needs to see. */
export const classifiedBytes = 64 * 1024;

const mediaSignatures: [offset: number, bytes: string][] = [
  [0, "\x1a\x45\xdf\xa3"],
  [4, "ftyp"],
  [4, "moov"],
  [4, "mdat"],
  [4, "free"],
  [0, "RIFF"],
  [0, "OggS"],
  [0, "FLV"],
  [0, "fLaC"],
  [0, "ID3"],
  [0, "\x30\x26\xb2\x75"],
  [0, "\x00\x00\x01\xba"],
  [188, "\x47"],
];

/** What the beginning of a file shows it to be: a playlist for the adaptive player, a medium, or neither. */
export function classify(start: Buffer): MediaInfo | "medium" | "other" {
  const text = start.toString("utf8").trimStart();
  const adaptive = { durationMs: 0, video: [], audio: [], subtitles: [] };
  if (isHls(text)) {
    const { segments, hasEnded } = readHls(text, "");
    return { ...adaptive, container: "hls", live: segments.length > 0 && !hasEnded && start.length < classifiedBytes };
  }
  const dash = dashStart(text);
  if (dash) return { ...adaptive, container: "dash", live: dash.isLive };
  const latin = start.toString("latin1", 0, 256);
  return mediaSignatures.some(([offset, bytes]) => latin.startsWith(bytes, offset)) ? "medium" : "other";
}
