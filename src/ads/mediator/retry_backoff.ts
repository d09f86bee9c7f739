import type { AdNetwork } from "../networks/ad_events.ts";

/** Leaves a network that failed alone for a while, twice as long each time. */
export class NetworkRetryBackoff {
  readonly #baseMs: number;
  readonly #maxMs: number;
  readonly #failures = new Map<AdNetwork, { count: number; retryAt: number }>();

  constructor(baseMs: number, maxMs: number) {
    this.#baseMs = baseMs;
    this.#maxMs = maxMs;
  }

  recordFailure(network: AdNetwork): void {
    const earlier = this.#failures.get(network)?.count ?? 0;
    const delay = Math.min(this.#baseMs * 2 ** Math.min(earlier, 10), this.#maxMs);
    this.#failures.set(network, { count: earlier + 1, retryAt: Date.now() + delay });
  }

  reset(network: AdNetwork): void {
    this.#failures.delete(network);
  }

  /** Milliseconds since the epoch; null for a network that may be asked. */
  retryAt(network: AdNetwork): number | null {
    return this.#failures.get(network)?.retryAt ?? null;
  }
}
