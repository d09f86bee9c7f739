/** Below this share of its look-ahead a film runs low. Well below all of it, or the line would change hands every second. */
const lowShare = 1 / 3;

/** Whether a film needs the line for itself: from when it runs low until its look-ahead is full. A new film has nothing yet. */
export class LookAhead {
  #isShort = true;

  /** `share`: what is in hand of the look-ahead; 1 also when all that is left of the film is there. */
  isShort(share: number): boolean {
    if (share >= 1) this.#isShort = false;
    else if (share < lowShare) this.#isShort = true;
    return this.#isShort;
  }
}
