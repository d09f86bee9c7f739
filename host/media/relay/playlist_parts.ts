import { dashStart } from "../../../src/shared/dash/dash_start.ts";
import { hlsLines, isHls } from "../../../src/shared/hls/hls_lines.ts";
import { readHls } from "../../../src/shared/hls/read_hls.ts";
import { dashForConverter } from "./dash_for_converter.ts";

/*
 * The converting process reads playlists through the host alone, which its library can do with http addresses only. So
 * the https ones among them get another name on the way there, and their own again on the way back.
 */

const secure = ".https.invalid";
const maxPixels = 1920 * 1088;

export function nameForConverter(address: string): string {
  return address.replace(/https:\/\/([^/:\s"'<>?#]+)/gi, `http://$1${secure}`);
}

export function originalAddress(address: string): string {
  return address.replace(/^http:\/\/([^/:?#]+)\.https\.invalid(?::80(?=[/?#]|$))?/i, "https://$1");
}

export function isPlaylist(start: Buffer): boolean {
  return /^\s*(#EXTM3U|<\?xml|<([\w.-]+:)?MPD[\s>])/.test(start.toString("latin1", 0, 64).replace(/^\xef\xbb\xbf/, ""));
}

export function playlistForConverter(text: string): string {
  if (isHls(text)) return nameForConverter(withBestVariant(text));
  return nameForConverter(dashStart(text) ? dashForConverter(text, isBetter) : text);
}

function withBestVariant(text: string): string {
  // Addresses stay as they are written
  const { variants, renditions } = readHls(text, "");
  if (variants.length === 0) return text;
  // Each variant would be opened, though one is shown
  const best = variants.reduce((best, other) => (isBetter(other, best) ? other : best));
  const others = variants.filter((variant) => variant !== best).flatMap(({ lines }) => lines);
  const sounds = renditions.filter(({ type, group }) => type === "AUDIO" && group !== best.audioGroup);
  const unwanted = new Set([...others, ...sounds.map(({ line }) => line)]);
  const kept: string[] = [];
  for (const { number, tag, text: line } of hlsLines(text)) {
    if (!unwanted.has(number) && tag !== "#EXT-X-I-FRAME-STREAM-INF") kept.push(line);
  }
  return kept.join("\n");
}

interface Quality {
  readonly width: number | null;
  readonly height: number | null;
  readonly bandwidth: number | null;
}

/** The best is the one with the highest rate that fits into Full HD. */
function isBetter(variant: Quality, than: Quality): boolean {
  if (fits(variant) !== fits(than)) return fits(variant);
  return (variant.bandwidth ?? 0) > (than.bandwidth ?? 0);
}

function fits({ width, height }: Quality): boolean {
  return (width ?? 0) * (height ?? 0) <= maxPixels;
}
