/** How much is fetched ahead. */
export interface TarvixNetworkBufferingConfiguration {
  readonly minBufferMs: number;
  readonly maxBufferMs: number;
  readonly bufferForPlaybackMs: number;
  readonly bufferForPlaybackAfterRebufferMs: number;
  readonly maxBufferBytes: number;
}

const mebibyte = 1024 * 1024;

export const defaultBuffering: TarvixNetworkBufferingConfiguration = {
  minBufferMs: 25_000,
  maxBufferMs: 60_000,
  bufferForPlaybackMs: 3000,
  bufferForPlaybackAfterRebufferMs: 6000,
  maxBufferBytes: 128 * mebibyte,
};

/**
 * What a media option asks for. On a TV, which has little memory, each value is optional and kept within bounds;
 * elsewhere an option that asks for anything must give all four times.
 */
export function bufferingFromMediaOption(
  wishes: ReadonlyMap<string, number> | null,
  isTv: boolean,
): TarvixNetworkBufferingConfiguration {
  // Without wishes a TV still goes through the bounds, with an empty map that yields the usual
  // values.
  if (isTv) return bufferingOnTv(wishes ?? new Map());
  if (wishes === null) return defaultBuffering;
  // Only a missing entry throws; a given number, even 0, is taken as it is, without the bounds of
  // a TV.
  const required = (name: string) => {
    const value = wishes.get(name);
    if (value === undefined) throw new TypeError(`The buffer of an option has no "${name}"`);
    return value;
  };
  return {
    minBufferMs: required("minBufferMs"),
    maxBufferMs: required("maxBufferMs"),
    bufferForPlaybackMs: required("bufferForPlaybackMs"),
    bufferForPlaybackAfterRebufferMs: required("bufferForPlaybackAfterRebufferMs"),
    maxBufferBytes: wishes.get("maxBufferBytes") ?? defaultBuffering.maxBufferBytes,
  };
}

function bufferingOnTv(wishes: ReadonlyMap<string, number>): TarvixNetworkBufferingConfiguration {
  // Raises to the least first, then cuts to the most: a wish of 20,000 between 5000 and 15,000
  // gives 15,000.
  const within = (name: string, usual: number, least: number, most: number) =>
    Math.min(most, Math.max(least, wishes.get(name) ?? usual));
  // Computed first because it bounds the other three times.
  const minBufferMs = within("minBufferMs", 12_000, 5000, 15_000);
  const bufferForPlaybackMs = within("bufferForPlaybackMs", 1500, 500, minBufferMs);
  // The bounds keep the times in order: playback, playback after rebuffering, minimum, maximum.
  // With a minimum of 12,000, a maximum of 1 becomes 12,000; with 9000 for playback, the usual
  // 3000 after rebuffering becomes 9000.
  return {
    minBufferMs,
    maxBufferMs: within("maxBufferMs", 30_000, minBufferMs, 30_000),
    bufferForPlaybackMs,
    bufferForPlaybackAfterRebufferMs: within(
      "bufferForPlaybackAfterRebufferMs",
      3000,
      bufferForPlaybackMs,
      minBufferMs,
    ),
    maxBufferBytes: within("maxBufferBytes", 24 * mebibyte, 8 * mebibyte, 24 * mebibyte),
  };
}
