/** Two failures so near each other are at one place of a film. */
const sameMs = 2000;
/** What is over sooner may have been a moment's trouble. */
const momentMs = 20_000;

/** Where a medium breaks off. It may open well each time, and still never get any further. */
export class BreakingPlace {
  #first: { readonly positionMs: number; readonly at: number } | null = null;

  /** To be told of each failure. Whether it is one more at a place that has been tried for long enough. */
  isFinal(positionMs: number): boolean {
    const now = performance.now();
    if (!this.#first || Math.abs(positionMs - this.#first.positionMs) > sameMs) this.#first = { positionMs, at: now };
    return now - this.#first.at > momentMs;
  }

  /** The medium plays there. */
  pass(positionMs: number): void {
    if (this.#first && positionMs > this.#first.positionMs + sameMs) this.#first = null;
  }

  /** What came between wasn't the medium's fault. */
  forget(): void {
    this.#first = null;
  }
}
