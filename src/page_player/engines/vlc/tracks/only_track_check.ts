const mostChecks = 6;
const checkPauseMs = 1000;

/** How often a player looked for its sounds, over all its films. */
export class OnlyTrackCheck {
  areTracksKnown = false;
  #count = 0;
  #lastMs = Number.NEGATIVE_INFINITY;

  isDue(): boolean {
    const now = performance.now();
    if (this.areTracksKnown || this.#count === mostChecks || now - this.#lastMs < checkPauseMs) return false;
    this.#count++;
    this.#lastMs = now;
    return true;
  }
}
