import { fnv1a64Hex } from "../../shared/fnv_hash.ts";
import { sourceIdentity, type TarvixDataSource } from "../sources/data_source.ts";

/** What is remembered of a source, each kind under its own prefix. */
export const memoryPrefixes = {
  progress: "tarvix5.progress.",
  subtitle: "tarvix5.subtitle.",
  audio: "tarvix5.audio.",
} as const;

/** Null for what is never remembered: live streams, and bytes without a name of their own. */
export function mediaMemoryKey(source: TarvixDataSource): string | null {
  if (source.liveStream || (source.type === "memory" && source.memoryKey === null)) return null;
  const identity = source.memoryKey ?? sourceIdentity(source);
  return identity === "" ? null : fnv1a64Hex(identity);
}

export const progressKey = (source: TarvixDataSource) => keyOf("progress", source);
export const audioSelectionKey = (source: TarvixDataSource) => keyOf("audio", source);
export const subtitleSelectionKey = (source: TarvixDataSource) => keyOf("subtitle", source);

function keyOf(kind: keyof typeof memoryPrefixes, source: TarvixDataSource): string | null {
  const key = mediaMemoryKey(source);
  return key === null ? null : memoryPrefixes[kind] + key;
}
