/*
 * Asks the browser whether it decodes the track smoothly at its own size and, if not, looks for
 * the largest common size that it does. The answer becomes a shortage report, or null when there
 * is nothing worth telling.
 */
import type { DecoderShortage } from "../../shared/channels/player.ts";
import type { VideoTrack } from "../../shared/media_service/index.ts";

/**
 * Must stay in descending order: the search stops at the first smooth size and takes it for the
 * largest.
 */
const sizes = [
  [7680, 4320],
  [3840, 2160],
  [2560, 1440],
  [1920, 1080],
  [1280, 720],
  [854, 480],
] as const;

/** Null when the device decodes the picture well enough for smooth playback. */
export async function findDecoderShortage(track: VideoTrack): Promise<DecoderShortage | null> {
  const { codec, width, height } = track;
  if (await isSmooth(track, width, height)) return null;
  let largest: readonly [number, number] = [0, 0];
  for (const size of sizes) {
    if (size[0] < width && (await isSmooth(track, size[0], size[1]))) {
      largest = size;
      break;
    }
  }
  // A smaller one is hard to find, and browsers judge by how busy the machine was of late
  if (largest[0] > 0 && width <= 1920 && height <= 1080) return null;
  // `largest` is still 0 by 0 when no smaller size was smooth either; then the codec is the
  // trouble, not the resolution.
  return {
    codec: names.find(([pattern]) => pattern.test(codec))?.[1] ?? codec.split(".")[0]!,
    width,
    height,
    hardwareMaxWidth: largest[0],
    hardwareMaxHeight: largest[1],
    resolutionExceedsHardware: largest[0] > 0,
  };
}

const names: [RegExp, string][] = [
  [/^avc/i, "h264"],
  [/^(hvc|hev)/i, "hevc"],
  [/^vp0?9/i, "vp9"],
  [/^av01/i, "av1"],
];

async function isSmooth({ codec, bitrate, frameRate }: VideoTrack, width: number, height: number): Promise<boolean> {
  const contentType = `video/mp4; codecs="${codec}"`;
  // A bitrate or frame rate of 0 counts as unknown and gets a usual value, since the query needs
  // positive numbers.
  const video = { contentType, width, height, bitrate: bitrate || 5_000_000, framerate: frameRate || 25 };
  try {
    const { supported, smooth } = await navigator.mediaCapabilities.decodingInfo({ type: "media-source", video });
    return supported && smooth;
  } catch {
    // A browser that can't answer isn't held against the device: no shortage is reported.
    return true;
  }
}
