/** How much is fetched ahead. */
export interface TarvixNetworkBufferingConfiguration {
  readonly minBufferMs: number;
  readonly maxBufferMs: number;
  readonly bufferForPlaybackMs: number;
  readonly bufferForPlaybackAfterRebufferMs: number;
  readonly maxBufferBytes: number;
}

export const defaultBuffering: TarvixNetworkBufferingConfiguration = {
  minBufferMs: 25_000,
  maxBufferMs: 60_000,
  bufferForPlaybackMs: 3000,
  bufferForPlaybackAfterRebufferMs: 6000,
  maxBufferBytes: 128 * 1024 * 1024,
};

/**
 * A ceiling for TV devices, half of the default number of bytes.
 */
const mostBytesOnTv = 64 * 1024 * 1024;

/** What an option asks for, over the defaults. TV devices have less memory to give. */
export function bufferingForOption(
  wishes: ReadonlyMap<string, number> | null,
  isTv: boolean,
): TarvixNetworkBufferingConfiguration {
  // The keys of the defaults decide what is looked up, so a wish under another name has no effect
  // and no field is left unset.
  const names = Object.keys(defaultBuffering) as (keyof TarvixNetworkBufferingConfiguration)[];
  const wished = names.map((name) => {
    // A missing wish counts as 0, and anything not above 0, NaN included, takes the default.
    const value = wishes?.get(name) ?? 0;
    return [name, value > 0 ? value : defaultBuffering[name]];
  });
  const buffering = Object.fromEntries(wished) as unknown as TarvixNetworkBufferingConfiguration;
  if (!isTv) return buffering;
  // Applied after the wishes, so none can exceed it: the default 128 MiB becomes 64 MiB, while a
  // wish for 32 MiB stays.
  return { ...buffering, maxBufferBytes: Math.min(buffering.maxBufferBytes, mostBytesOnTv) };
}
