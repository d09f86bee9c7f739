import type { TransportReport } from "./renderer_link.ts";

const mostSeeks = 3;
/** Renderers begin at the picture before, which may be some seconds away. */
const toleranceMs = 10_000;
/** By then a renderer that never tells the length has begun all the same. */
const reportsWithoutDuration = 3;
/** So many reports a seek has to show. */
const reportsOfSeek = 3;

/**
 * Sees to it that a film begins where it should: many renderers refuse a seek before they play, and others forget it.
 * Given each report of the renderer, it answers when another seek is due. Milliseconds.
 */
export class StartPosition {
  readonly position: number;
  #isReached = false;
  #seeks = 0;
  #reports = 0;
  #nextSeek = 0;

  constructor(position: number) {
    this.position = position;
    this.#isReached = position <= 0;
  }

  /** Whether the film is where it should be, or can't be brought there. */
  get isReached(): boolean {
    return this.#isReached;
  }

  wantsSeek({ state, position, duration }: TransportReport): boolean {
    if (this.#isReached || state !== "PLAYING") return false;
    this.#reports++;
    if (duration === 0 && this.#reports < reportsWithoutDuration) return false;
    const isThere = Math.abs(position - this.position) <= Math.min(toleranceMs, this.position / 2);
    const isBeyondEnd = duration > 0 && this.position >= duration;
    const isDue = this.#reports >= this.#nextSeek;
    this.#isReached = isThere || isBeyondEnd || (isDue && this.#seeks === mostSeeks);
    if (this.#isReached || !isDue) return false;
    this.#seeks++;
    this.#nextSeek = this.#reports + reportsOfSeek;
    return true;
  }
}
