/** Gives up on what doesn't answer. */
export class NoAnswerTimer {
  readonly #onLate: () => void;
  #timer: ReturnType<typeof setTimeout> | null = null;

  constructor(onLate: () => void) {
    this.#onLate = onLate;
  }

  restart(ms: number): void {
    // Only the latest wait counts, so a restart puts off `onLate` instead of adding a second call.
    this.stop();
    this.#timer = setTimeout(() => {
      // Cleared first, so that `onLate` may itself call `restart` without losing the new timer.
      this.#timer = null;
      this.#onLate();
    }, ms);
  }

  stop(): void {
    if (this.#timer !== null) clearTimeout(this.#timer);
    this.#timer = null;
  }
}
