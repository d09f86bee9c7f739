/*
 * Follows an option's link through the engine until a result carries a `url`, asking again with a
 * result that only has a new `urlOpt`. A success is written to the resolution cache, where the
 * controller looks before it asks here. `readOptions` turns raw engine answers into options, for
 * these steps and for `OptionsRequest`.
 */
import { itemBoxToJson } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { noteEngineFault } from "../requests/engine_fault.ts";
import { requestEngineData } from "../requests/engine_request.ts";
import { nextRequestNumber } from "../requests/request_number.ts";
import type { InfoMedia } from "./info_media.ts";
import { infoMediaFromJson, infoMediaToJson } from "./info_media_json.ts";
import { resolutionCache } from "./resolution_cache.ts";

const maxRounds = 6;

export interface ResolveRequest {
  readonly option: InfoMedia;
  readonly item: ItemBox | null;
  readonly isCast: boolean;
  readonly signal?: AbortSignal;
}

/** Has the engine turn an option's link into something to play, over several steps when it must. Never from the cache. */
export async function resolveOption({ option, item, isCast, signal }: ResolveRequest): Promise<InfoMedia | null> {
  // Trimmed links that were already asked. If A leads to B and B only back to A, the second round
  // finds no unseen link and the result is null.
  const seen = new Set([option.urlOpt.trim()]);
  let next: InfoMedia | undefined = option;
  for (let round = 0; next && round < maxRounds; round++) {
    const found = await fetchOptionExtractors({ option: next, item, isCast, signal });
    // An answer that came in just before the abort must not reach the cache.
    if (signal?.aborted) return null;
    const playable = found.find((result) => result.url?.trim());
    if (playable) {
      // Keeps the identity of the option first asked for, not that of the last step: the cache key
      // is made of `provId` and `urlOpt`, so a lookup with the offered option finds this entry.
      const resolved = { ...playable, provId: option.provId, urlOpt: option.urlOpt, label: option.label };
      resolutionCache.keep(resolved);
      return resolved;
    }
    next = found.find((result) => result.urlOpt.trim() && !seen.has(result.urlOpt.trim()));
    if (next) seen.add(next.urlOpt.trim());
  }
  return null;
}

/** One step. When the signal is aborted the engine is told to stop. */
async function fetchOptionExtractors({ option, item, isCast, signal }: ResolveRequest): Promise<InfoMedia[]> {
  const _extractorRequestId = `extractor-${nextRequestNumber()}`;
  const cancel = () => void requestEngineData({ method: "cancelIfoMediasExtractors", args: { _extractorRequestId } });
  signal?.addEventListener("abort", cancel, { once: true });
  const args = { infoMedia: infoMediaToJson(option), itemBox: itemBoxToJson(item), isCast, _extractorRequestId };
  const answer = await requestEngineData({ method: "getIfoMediasExtractors", args }, signal);
  // Otherwise a later abort of the same signal would cancel a step that is already over.
  signal?.removeEventListener("abort", cancel);
  return readOptions(answer);
}

/** An entry that can't be read costs none of the others. */
export function readOptions(answer: unknown): InfoMedia[] {
  // `requestEngineData` gives null after a failure, which so counts as no options.
  if (!Array.isArray(answer)) return [];
  return answer.flatMap((value) => {
    try {
      return [infoMediaFromJson(value)];
    } catch (error) {
      noteEngineFault("An option was left out", error);
      return [];
    }
  });
}
