import { errorText, log } from "../../shared/log.ts";
import type { InfoMedia } from "../options/info_media.ts";
import { sourceDisplayLabel } from "../options/option_facts.ts";
import { sourceCacheExpiry } from "../options/source_cache_policy.ts";

/** What became of a renewed address. */
export type RenewApply = "applied" | "unchanged" | "unsupported" | "incompatible" | "failed";

/** From a player's answer, which may go on with a reason. */
export function renewApplyOf(answer: unknown): RenewApply {
  if (answer === "applied" || answer === "unchanged" || answer === "unsupported") return answer;
  return typeof answer === "string" && answer.startsWith("incompatible") ? "incompatible" : "failed";
}

export interface RenewalResult {
  readonly outcome: RenewApply;
  /** With its new address; null when there is none. */
  readonly option: InfoMedia | null;
}

export interface RenewalParts {
  /** Finds a new address; null when there is none. */
  readonly resolve: (option: InfoMedia, signal: AbortSignal) => Promise<InfoMedia | null>;
  /** Gives it to the player. */
  readonly apply: (renewed: InfoMedia) => Promise<RenewApply>;
}

const retryMs = 10_000;
const soonestMs = 5000;
const mostScheduledTries = 6;
const onDemandLimitMs = 12_000;
const quietMs = 15_000;
const mostOnDemand = 4;
const incompatibleLifetimeMs = 60_000;
const failed: RenewalResult = { outcome: "failed", option: null };

/** Gives the source that plays a new address before the old one runs out, or as soon as it is refused. */
export class SourceRenewalService {
  readonly #parts: RenewalParts;
  #option: InfoMedia | null = null;
  #running: Promise<RenewalResult> | null = null;
  #stopped = new AbortController();
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Since the last success. */
  #onDemandCount = 0;
  #quietUntil = 0;
  /** The player couldn't take it in place; good for opening it anew. */
  #incompatible: { readonly result: RenewalResult; readonly until: number } | null = null;

  constructor(parts: RenewalParts) {
    this.#parts = parts;
  }

  /** The option that is kept alive. */
  get option(): InfoMedia | null {
    return this.#option;
  }

  get isRunning(): boolean {
    return this.#running !== null;
  }

  setSource(option: InfoMedia): void {
    this.cancelRenewal();
    this.#option = option;
    this.#schedule();
  }

  cancelRenewal(): void {
    this.#stopped.abort();
    this.#stopped = new AbortController();
    clearTimeout(this.#timer);
    this.#option = null;
    this.#running = null;
    this.#onDemandCount = 0;
    this.#quietUntil = 0;
    this.#incompatible = null;
  }

  /** The source was refused. Joins a renewal that runs already. */
  async renewAfterAuthError(): Promise<RenewalResult> {
    if (!this.#option) return failed;
    if (!this.#running) {
      const now = Date.now();
      if (this.#incompatible && now < this.#incompatible.until) return this.#incompatible.result;
      if (now < this.#quietUntil) {
        log("auth error right after a renewal: not renewing again", { name: "SourceRenewal" });
        return failed;
      }
      if (this.#onDemandCount >= mostOnDemand) return failed;
      this.#onDemandCount++;
    }
    const late = new Promise<RenewalResult>((resolve) => setTimeout(() => resolve(failed), onDemandLimitMs));
    return Promise.race([this.#renew(), late]);
  }

  #renew(): Promise<RenewalResult> {
    const { signal } = this.#stopped;
    const running = (this.#running ??= this.#renewOnce(signal).finally(() => {
      if (this.#running === running) this.#running = null;
    }));
    return running;
  }

  async #renewOnce(signal: AbortSignal): Promise<RenewalResult> {
    const result = await this.#ask(signal);
    if (signal.aborted) return failed;
    const { outcome, option } = result;
    log(`renewal ${outcome} (${sourceDisplayLabel(this.#option!, 0)})`, { name: "SourceRenewal" });
    if (outcome === "incompatible") {
      const until = option?.renewal ? sourceCacheExpiry(option.renewal) : Date.now() + incompatibleLifetimeMs;
      this.#incompatible = { result, until };
    }
    if (option && (outcome === "applied" || outcome === "unchanged")) {
      this.#option = option;
      this.#onDemandCount = 0;
      this.#quietUntil = Date.now() + quietMs;
      this.#incompatible = null;
      this.#schedule();
    }
    return result;
  }

  async #ask(signal: AbortSignal): Promise<RenewalResult> {
    let option: InfoMedia | null;
    try {
      option = await this.#parts.resolve(this.#option!, signal);
    } catch (error) {
      log(`renewal fetch failed: ${errorText(error)}`, { name: "SourceRenewal" });
      return failed;
    }
    if (!option?.url?.trim() || signal.aborted) return failed;
    try {
      return { outcome: await this.#parts.apply(option), option };
    } catch (error) {
      log(`renewal apply failed: ${errorText(error)}`, { name: "SourceRenewal" });
      return failed;
    }
  }

  /** For an option that says how long its address holds. */
  #schedule(): void {
    const policy = this.#option?.renewal;
    clearTimeout(this.#timer);
    if (!policy) return;
    const delay = Math.max(soonestMs, sourceCacheExpiry(policy) - Date.now());
    log(`renewal in ${Math.round(delay / 1000)}s (${sourceDisplayLabel(this.#option!, 0)})`, { name: "SourceRenewal" });
    this.#timer = setTimeout(() => void this.#renewInTime(1), delay);
  }

  async #renewInTime(attempt: number): Promise<void> {
    const { signal } = this.#stopped;
    const { obtainedAt, ttl } = this.#option!.renewal!;
    const { outcome } = await this.#renew();
    if (signal.aborted || outcome === "applied" || outcome === "unchanged") return;
    const mayRepeat = ttl === null ? attempt < mostScheduledTries : Date.now() + retryMs < obtainedAt + ttl;
    if (mayRepeat) this.#timer = setTimeout(() => void this.#renewInTime(attempt + 1), retryMs);
    else log(`renewal gave up after ${attempt} attempts`, { name: "SourceRenewal" });
  }
}
