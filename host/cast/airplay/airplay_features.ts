/** What a receiver says it can do, as a number of many bits. */
export interface AirPlayFeatures {
  readonly supportsVideoV1: boolean;
  readonly supportsVideoV2: boolean;
  readonly supportsTransientPairing: boolean;
  /** As a single number, for people. */
  readonly hex: string;
}

/** Receivers tell two numbers of 32 bits, the lower one first. */
export function readFeatures(text: string): AirPlayFeatures {
  const [low = 0n, high = 0n] = text.split(",").map((part) => {
    const digits = /^\s*(0x)?([0-9a-f]{1,16})\s*$/i.exec(part)?.[2];
    return digits ? BigInt(`0x${digits}`) : 0n;
  });
  const all = (high << 32n) | low;
  const has = (bit: bigint) => ((all >> bit) & 1n) === 1n;
  return {
    supportsVideoV1: has(0n),
    supportsVideoV2: has(49n),
    supportsTransientPairing: has(48n) || has(43n),
    hex: `0x${all.toString(16).toUpperCase()}`,
  };
}
