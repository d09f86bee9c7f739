import { fnv1a64Hex } from "../../shared/fnv_hash.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import { sourceIdentity } from "../sources/data_source.ts";

/** What is remembered of a source, each kind under its own prefix. */
export const memoryPrefixes = {
  progress: "tarvix5.progress.",
  subtitle: "tarvix5.subtitle.",
  audio: "tarvix5.audio.",
} as const;

/** Null for what is never remembered: live streams, and bytes without a name of their own. */
export function mediaMemoryKey(source: RememberedSource): string | null {
  if (source.liveStream || (source.type === "memory" && source.memoryKey === null)) return null;
  const identity = source.memoryKey ?? sourceIdentity(source);
  return identity === "" ? null : fnv1a64Hex(identity);
}

export const progressKey = (source: RememberedSource) => keyOf("progress", source);
export const audioSelectionKey = (source: RememberedSource) => keyOf("audio", source);
export const subtitleSelectionKey = (source: RememberedSource) => keyOf("subtitle", source);

/** For the other sources and episodes of the same film or series; null when it isn't known. */
export function titleSelectionKey(kind: "audio" | "subtitle", source: RememberedSource): string | null {
  return source.titleKey === null || source.liveStream ? null : memoryPrefixes[kind] + fnv1a64Hex(source.titleKey);
}

function keyOf(kind: keyof typeof memoryPrefixes, source: RememberedSource): string | null {
  const key = mediaMemoryKey(source);
  return key === null ? null : memoryPrefixes[kind] + key;
}
