/*
 * Puts a rendition into words: a quality name from its size, and a technical line from its size,
 * bitrate and type.
 */
import type { ManifestVideoTrack } from "../../player_kit/sources/film_tracks.ts";

/** The first that a picture reaches with its longer or its shorter side. */
const qualities = [
  { long: 3800, short: 2100, name: "4K (2160p)" },
  { long: 2500, short: 1400, name: "1440p" },
  { long: 1900, short: 1000, name: "1080p" },
  { long: 1200, short: 700, name: "720p" },
  { long: 840, short: 470, name: "480p" },
  { long: 630, short: 350, name: "360p" },
];

export function qualityLabelForSize(width: number, height: number): string {
  // Sorting the sides lets upright pictures count like wide ones: 608 by 1080 becomes long 1080
  // and short 608, which misses 720p but passes 840, so it is "480p".
  const [long, short] = [Math.max(width, height), Math.min(width, height)];
  // The first match wins, so the table has to run from large to small. Below its last row the
  // shorter side gives the name: 320 by 240 is "240p".
  return qualities.find((quality) => long >= quality.long || short >= quality.short)?.name ?? `${short}p`;
}

/**
 * Rounds down: 5800000 gives "~5 MBit/s" and 999999 gives "~999 KBit/s".
 */
function formatBitrate(bitsPerSecond: number): string {
  if (bitsPerSecond < 1000) return `${bitsPerSecond} bit/s`;
  if (bitsPerSecond < 1_000_000) return `~${Math.floor(bitsPerSecond / 1000)} KBit/s`;
  return `~${Math.floor(bitsPerSecond / 1_000_000)} MBit/s`;
}

/** All that is known of a rendition: "1920x1080 ~5 MBit/s mp4". */
export function videoTrackText({ width, height, bitrate, mimeType }: ManifestVideoTrack): string {
  const kind = (mimeType ?? "").replaceAll("video/", "");
  // Unknown numbers are written as 0; without a type, `trimEnd` takes off the space left behind.
  return `${width ?? 0}x${height ?? 0} ${formatBitrate(bitrate ?? 0)} ${kind}`.trimEnd();
}
