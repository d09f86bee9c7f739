/*
 * Slows a stream of levels down to what a slow receiver can take. A new level replaces the one
 * that waits, and the next apply starts only after the one before has ended, so levels never
 * overtake each other.
 */
import { errorText, log } from "../../../shared/log.ts";

const throttleMs = 75;

interface Adjustment {
  readonly level: number;
  apply(level: number): unknown;
}

/** Passes the levels of a drag on: the latest one only, now and then, and at once when the drag has ended. */
export class PlayerAdjustmentController {
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pending: Adjustment | null = null;
  #isApplying = false;
  #isFlushing = false;

  scheduleAdjustment(level: number, apply: Adjustment["apply"]): void {
    this.#pending = { level, apply };
    if (!this.#isApplying) this.#wait();
  }

  flushAdjustment(): void {
    this.#isFlushing = true;
    void this.#run();
  }

  dispose(): void {
    clearTimeout(this.#timer);
    this.#pending = null;
  }

  #wait(): void {
    // A timer that already runs is kept: levels 0.53, 0.56 and 0.59 within 75 ms lead to one call,
    // with 0.59. Restarting it would hold everything back until the finger rests.
    this.#timer ??= setTimeout(() => void this.#run(), throttleMs);
  }

  async #run(): Promise<void> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    // The run under way looks at what is pending when it ends, and goes on without a delay if a
    // flush was asked for meanwhile.
    if (this.#isApplying) return;
    const next = this.#pending;
    this.#pending = null;
    if (next) {
      this.#isApplying = true;
      try {
        await next.apply(next.level);
      } catch (error) {
        log(`Unable to update native player adjustment: ${errorText(error)}`);
      }
      this.#isApplying = false;
    }
    if (!this.#pending) this.#isFlushing = false;
    else if (this.#isFlushing) void this.#run();
    else this.#wait();
  }
}
