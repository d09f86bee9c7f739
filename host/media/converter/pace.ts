/** Of the film's time, so much may go into the work. */
const affordable = 0.9;
/** A player has no more in hand, whatever was made before. */
const mostAheadMs = 10_000;
const mostBehindMs = 1000;
/** Any machine stands still for a moment: one part counts for no more. */
const mostForOneMs = 800;

/** Whether a film is made as fast as it is watched. What was made ahead makes up for a slow moment. Milliseconds. */
export class Pace {
  #aheadMs = 0;

  /** So much of the film took so long, without the time in which nothing could be done. */
  note(filmMs: number, workMs: number): void {
    const gained = Math.max(-mostForOneMs, filmMs * affordable - workMs);
    this.#aheadMs = Math.min(mostAheadMs, this.#aheadMs + gained);
  }

  get isTooSlow(): boolean {
    return this.#aheadMs < -mostBehindMs;
  }

  begin(): void {
    this.#aheadMs = 0;
  }
}
