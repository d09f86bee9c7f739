/*
 * Looks for a title's page in turn: first the engine, then the core, then an address built from
 * the query. Each step runs only when the one before gave null, so the two time limits add up to
 * as much as 32 seconds before the fallback.
 */
import { askCore } from "../../core_bridge/index.ts";
import { externalLinkFallbackUrl, externalLinkQueryToJson } from "../../shared/items/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ExternalLinkQuery } from "../../shared/messages/index.ts";
import { isSecureAddress } from "../../shared/web_address.ts";
import { requestEngineDataWithin } from "../requests/engine_request.ts";

export interface ResolvedExternalLink {
  readonly url: string;
  /** Who found it: the engine, the core, or "fallback" for the site's own search. */
  readonly source: string;
  readonly score: number | null;
}

const engineMs = 12_000;
const coreMs = 20_000;
let lastId = 0;

/** The title's page on an outside site; there always is an address. */
export async function resolveExternalLink(query: ExternalLinkQuery): Promise<ResolvedExternalLink> {
  return (
    (await askEngine(query)) ??
    (await askCoreForLink(query)) ?? { url: externalLinkFallbackUrl(query), source: "fallback", score: null }
  );
}

async function askEngine(query: ExternalLinkQuery): Promise<ResolvedExternalLink | null> {
  const request = { method: "resolveExternalLink", args: externalLinkQueryToJson(query) };
  const answer = await requestEngineDataWithin(engineMs, request);
  if (!isJsonObject(answer) || typeof answer.url !== "string") return null;
  const source = typeof answer.source === "string" ? answer.source : "ts";
  const score = typeof answer.score === "number" ? answer.score : null;
  // Stricter than the check on the core's answer: only https passes, not even http on localhost.
  return answer.url.startsWith("https://") ? { url: answer.url, source, score } : null;
}

async function askCoreForLink(query: ExternalLinkQuery): Promise<ResolvedExternalLink | null> {
  // The counter is shared by all calls, so each of several requests under way recognises its own
  // answer.
  const id = ++lastId;
  try {
    const matches = (answer: { readonly id: number }) => answer.id === id;
    const limit = { matches, timeoutMs: coreMs };
    const { url, source, score } = await askCore(
      "ResolveExternalLinkReq",
      { id, query },
      "ResolveExternalLinkResp",
      limit,
    );
    return isSecureAddress(url) ? { url, source, score } : null;
  } catch (error) {
    // A timeout or a failing core ends here as null, which lets the caller go on to the fallback.
    log(`externalLinks core: ${errorText(error)}`);
    return null;
  }
}
