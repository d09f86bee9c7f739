import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";

/** When a resolved link must be renewed. Times are milliseconds. */
export interface SourceCachePolicy {
  readonly refreshAfter: number;
  readonly ttl: number | null;
  /** Since the epoch. */
  readonly obtainedAt: number;
}

function wholeMilliseconds(seconds: unknown): number | null {
  return typeof seconds === "number" && seconds > 0 ? Math.trunc(seconds * 1000) : null;
}

export function sourceCachePolicyFromJson(value: unknown): SourceCachePolicy | null {
  if (!isJsonObject(value)) return null;
  const refreshAfter = wholeMilliseconds(value.refreshAfterSeconds);
  if (refreshAfter === null) return null;
  const { obtainedAtMs } = value;
  return {
    refreshAfter,
    ttl: wholeMilliseconds(value.ttlSeconds),
    obtainedAt: typeof obtainedAtMs === "number" ? Math.trunc(obtainedAtMs) : Date.now(),
  };
}

export function sourceCachePolicyToJson(policy: SourceCachePolicy): JsonObject {
  return {
    refreshAfterSeconds: policy.refreshAfter / 1000,
    ...(policy.ttl !== null && { ttlSeconds: policy.ttl / 1000 }),
    obtainedAtMs: policy.obtainedAt,
  };
}

/** When the link is to be resolved anew, in milliseconds since the epoch. */
export function sourceCacheExpiry(policy: SourceCachePolicy): number {
  return policy.obtainedAt + policy.refreshAfter;
}
