const longestMs = 5000;
const toleranceMs = 2500;

/** Keeps a sought position in view until the medium has arrived there, or takes too long. Milliseconds. */
export class SeekHold {
  #target: { readonly position: number; readonly until: number } | null = null;

  begin(position: number): void {
    this.#target = { position, until: Date.now() + longestMs };
  }

  end(): void {
    this.#target = null;
  }

  /** What to show for the position that was read. */
  shownFor(position: number): number {
    const target = this.#target;
    if (target && Math.abs(position - target.position) > toleranceMs && Date.now() < target.until) {
      return target.position;
    }
    this.#target = null;
    return position;
  }
}
