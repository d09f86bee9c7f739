/** Decides at which requests a place may show an ad. */
export class InterstitialPacer {
  readonly #counters = new Map<string, number>();
  #counts: ReadonlyMap<string, number> = new Map();
  #cooldownMs = 180_000;
  #lastShownAt: number | null = null;

  /** Null before the first one. Milliseconds since the epoch. */
  get lastShownAt(): number | null {
    return this.#lastShownAt;
  }

  configure(cooldownMs: number, counts: ReadonlyMap<string, number>): void {
    this.#cooldownMs = cooldownMs;
    this.#counts = counts;
  }

  /** Each question counts as a request, whatever comes of it. */
  shouldShow(placement: string): boolean {
    const every = this.#counts.get(placement) ?? 0;
    if (every < 1) return false;
    const requests = this.#counters.get(placement) ?? 0;
    this.#counters.set(placement, requests + 1);
    const hasCooledDown = this.#lastShownAt === null || Date.now() - this.#lastShownAt >= this.#cooldownMs;
    return requests % every === 0 && hasCooledDown;
  }

  markShown(): void {
    this.#lastShownAt = Date.now();
  }
}
