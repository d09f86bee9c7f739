import {
  type SharedMediaManifestCache,
  sharedManifests,
} from "../../downloads/engine/analysis/shared_manifest_cache.ts";
import type { HttpClient } from "../../platform/index.ts";
import type { TarvixDataSourceType } from "../../player_kit/sources/source_kinds.ts";
import { isHls } from "../../shared/hls/hls_lines.ts";
import { errorText, log } from "../../shared/log.ts";
import { webAddress } from "../../shared/web_address.ts";
import { type ProbedManifest, type ProbedSource, probeSource, UnusableSource } from "./media_probe.ts";

/** "skipped": nothing speaks against the source, but it wasn't recognised either. */
export type PlaybackSourcePreflightState = "verified" | "skipped" | "failed" | "cancelled";

export interface PreflightResult {
  readonly state: PlaybackSourcePreflightState;
  /** Of a failure, for the viewer; null when there is none to tell. */
  readonly reason: string | null;
  /** The source's own, when it was read. */
  readonly manifest: ProbedManifest | null;
}

interface PreflightRequest extends Omit<ProbedSource, "strict"> {
  readonly sourceType: TarvixDataSourceType | null;
  readonly skipSsl: boolean;
  /** Default: false. */
  readonly strict?: boolean;
  readonly signal: AbortSignal;
}

interface Verdict {
  readonly result: Promise<PreflightResult>;
  /** Since the epoch; for ever while the probe runs. */
  until: number;
}

/** In characters. */
const longestShared = 262_143;
const limits = { request: 4000, media: 3000 };
const verifiedLifetimeMs = 45_000;
const failedLifetimeMs = 4000;
const nothing = { reason: null, manifest: null };

/** Looks whether a source can be played before a player gets it. */
export class DefaultMediaSourceGate {
  readonly #http: HttpClient;
  readonly #manifests: SharedMediaManifestCache;
  readonly #verdicts = new Map<string, Verdict>();

  constructor(http: HttpClient, manifests = sharedManifests) {
    this.#http = http;
    this.#manifests = manifests;
  }

  /** Never fails. Equal sources share a probe, which goes on when one of those who wait is cancelled. */
  async runPreflight({ sourceType, signal, ...source }: PreflightRequest): Promise<PreflightResult> {
    const isProbed = (sourceType ?? "network") === "network" && webAddress(source.url.trim());
    if (!isProbed) return { state: "skipped", ...nothing };
    const cancelled = new Promise<PreflightResult>((resolve) => {
      const cancel = () => resolve({ state: "cancelled", ...nothing });
      if (signal.aborted) cancel();
      else signal.addEventListener("abort", cancel, { once: true });
    });
    return Promise.race([cancelled, this.#verdictOf({ strict: false, ...source }).result]);
  }

  #verdictOf(source: ProbedSource & { readonly skipSsl: boolean }): Verdict {
    const headers = [...(source.headers ?? [])].map(([name, value]) => [name.toLowerCase(), value]).sort();
    const key = JSON.stringify(Object.entries({ ...source, headers }).sort());
    const known = this.#verdicts.get(key);
    if (known && known.until > Date.now()) return known;
    const verdict: Verdict = {
      until: Number.POSITIVE_INFINITY,
      result: this.#probe(source).then((result) => {
        verdict.until = Date.now() + (result.state === "failed" ? failedLifetimeMs : verifiedLifetimeMs);
        return result;
      }),
    };
    this.#verdicts.set(key, verdict);
    return verdict;
  }

  async #probe(source: ProbedSource & { readonly skipSsl: boolean }): Promise<PreflightResult> {
    try {
      const { isKnown, manifest } = await probeSource(this.#http, source, limits);
      if (manifest) this.#share(source, manifest);
      return { state: isKnown ? "verified" : "skipped", reason: null, manifest };
    } catch (error) {
      log(`A source can't be played: ${errorText(error)}`);
      return { state: "failed", reason: error instanceof UnusableSource ? error.message : null, manifest: null };
    }
  }
  /** Whoever gets the source next, such as a receiver, needs its manifest too. */
  #share(
    { url, headers, skipSsl }: ProbedSource & { readonly skipSsl: boolean },
    { text, url: finalUrl, contentType }: ProbedManifest,
  ): void {
    if (text.length > longestShared) return;
    const kind = isHls(text) ? "hls" : "dash";
    const request = { url, headers: Object.fromEntries(headers ?? []), skipSsl };
    this.#manifests.putSharedManifest(request, { manifest: text, finalUrl, kind, contentType });
  }
}
