/*
 * Turns a source, the buffering settings and the screen into the option strings that a medium is
 * opened with. The address or a hint tells whether it is HLS or DASH, which brings in the adaptive
 * demuxer and the limits for the picture; the kind of source names the caching option. A finished
 * list can then be passed through withVariant to hold an HLS stream to one variant or to free it.
 * No state is kept here, so the same input gives the same list.
 */
import type { TarvixNetworkBufferingConfiguration } from "../../../player_kit/sources/buffering.ts";
import type { DataSource, TrackParameters } from "../engine_source.ts";
import type { Display } from "./display.ts";

type Address = Pick<DataSource, "uri" | "formatHint" | "videoExtension">;

const unknownCaps = { width: 1920, height: 1080 };
/**
 * Must stay in ascending order, because standardWidth takes the first entry that is large enough.
 */
const standardWidths = [640, 854, 1280, 1920, 2560, 3840, 7680];
const shortestLocalWindowMs = 250;
const longestLocalWindowMs = 2000;

export function isHls(source: Address): boolean {
  return hasFormat(source, "hls", "m3u8");
}

/** A stream whose renditions the engine chooses. */
export function isAdaptive(source: Address): boolean {
  return isHls(source) || hasFormat(source, "dash", "mpd");
}

/** How much is fetched ahead, in milliseconds. What comes from this device needs little. */
export function cachingWindow(
  { localStream }: Pick<DataSource, "localStream">,
  buffering: TarvixNetworkBufferingConfiguration,
): number {
  // With 15000 and 50000 as minimum and maximum, 2500 for the start and 5000 after a stall, a
  // remote source gets 15000. The maximum caps only the minimum: a longer start or stall value
  // still wins. For a local stream only the start value counts, held between 250 and 2000.
  const { minBufferMs, maxBufferMs, bufferForPlaybackMs, bufferForPlaybackAfterRebufferMs } = buffering;
  if (localStream) return Math.min(longestLocalWindowMs, Math.max(shortestLocalWindowMs, bufferForPlaybackMs));
  return Math.max(bufferForPlaybackMs, bufferForPlaybackAfterRebufferMs, Math.min(minBufferMs, maxBufferMs));
}

export function mediaOptions(
  source: DataSource,
  buffering: TarvixNetworkBufferingConfiguration,
  display: Display | null,
): string[] {
  const isFile = source.sourceType === "file";
  // Live goes before file, so a source gets exactly one caching option even when both would fit.
  const caching = source.liveStream ? "live" : isFile ? "file" : "network";
  const options: string[] = [];
  if (isAdaptive(source)) options.push(":demux=adaptive");
  // A file with an HLS playlist still gets the adaptive demuxer above, but not the proxy.
  if (!isFile && isHls(source)) options.push(":tarvix-http-proxy=hls");
  // Carried along; certificates are always verified
  if (source.skipSsl) options.push(":tarvix-http-proxy-skip-ssl=true");
  options.push(`:${caching}-caching=${cachingWindow(source, buffering)}`);
  if (isAdaptive(source)) {
    const { width, height } = pictureCaps(source.trackParameters ?? [], display);
    options.push(":adaptive-logic=nearoptimal", `:adaptive-maxwidth=${width}`, `:adaptive-maxheight=${height}`);
    // Without a positive maximum the option is left out and the engine's own limit stays.
    if (buffering.maxBufferMs > 0) options.push(`:adaptive-maxbuffer=${buffering.maxBufferMs}`);
  }
  options.push(":http-reconnect=true");
  return options;
}

const variantOption = ":tarvix-hls-variant-";

/** Keeps an HLS stream to the variant with these values; without any the engine is free again. */
export function withVariant(options: readonly string[], { width, height, bitrate }: TrackParameters): string[] {
  // Null and 0 both count as not given, so no option is written for them.
  const wanted = Object.entries({ width, height, bitrate }).flatMap(([name, value]) =>
    value ? [`${variantOption}${name}=${value}`] : [],
  );
  // The old variant options go first; otherwise a second choice would be added to the one before
  // it.
  return [...options.filter((option) => !option.startsWith(variantOption)), ...wanted];
}

/** The most that the screen shows, lying or standing like the film. */
function pictureCaps(renditions: readonly TrackParameters[], display: Display | null) {
  if (!display) return unknownCaps;
  const long = standardWidth(Math.max(display.width, display.height));
  const short = standardWidth(Math.min(display.width, display.height));
  const sizes = renditions.flatMap(({ width, height }) => (width && height ? [{ width, height }] : []));
  const areas = sizes.map(({ width, height }) => width * height);
  // Without any complete size, Math.max yields -Infinity and indexOf -1, so this is undefined. The
  // film's shape is then unknown, and both sides get the long limit.
  const largest = sizes[areas.indexOf(Math.max(...areas))];
  if (!largest) return { width: long, height: long };
  return largest.width >= largest.height ? { width: long, height: short } : { width: short, height: long };
}

function standardWidth(side: number): number {
  // Rounds up, so the limit doesn't fall below the screen: 1080 becomes 1280, and exactly 1920
  // stays. A side above 7680 is taken as it is.
  return standardWidths.find((width) => width >= Math.round(side)) ?? Math.round(side);
}

function hasFormat({ uri, formatHint, videoExtension }: Address, format: "hls" | "dash", extension: string): boolean {
  // " .MPD" becomes "mpd": spaces, case and one leading dot don't matter.
  const given = videoExtension?.trim().toLowerCase().replace(/^\./, "");
  return formatHint === format || given === extension || !!uri?.toLowerCase().includes(`.${extension}`);
}
