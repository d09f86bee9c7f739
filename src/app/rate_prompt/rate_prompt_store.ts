/*
 * Keeps the launch count, the first use, the earliest next request and the final answer in the
 * platform's preferences, and works out from them whether the user may be asked. Nothing is
 * cached, so each question reads the stored values afresh. The clock is passed in and defaults to
 * the system's.
 */
import { type Preferences, platform } from "../../platform/index.ts";

const dayMs = 86_400_000;
const minLaunches = 4;
const minUseMs = 3 * dayMs;
const postponedMs = 10 * dayMs;

const keys = {
  done: "rate_prompt_done",
  firstUse: "rate_prompt_first_use_ms",
  launches: "rate_prompt_launches",
  next: "rate_prompt_next_ms",
};

/** Remembers when the user may be asked for a review. */
export class RatePromptStore {
  readonly #preferences: Preferences;
  readonly #now: () => number;

  private constructor(preferences: Preferences, now: () => number) {
    this.#preferences = preferences;
    this.#now = now;
  }

  static async load(now: () => number = Date.now): Promise<RatePromptStore> {
    return new RatePromptStore(platform().preferences, now);
  }

  async recordLaunch(): Promise<void> {
    // Written only when absent, so that later launches don't push the three days back.
    if ((await this.#preferences.getInt(keys.firstUse)) === null) {
      await this.#preferences.setInt(keys.firstUse, this.#now());
    }
    await this.#preferences.setInt(keys.launches, (await this.#launches()) + 1);
  }

  /** Without a store address there is nowhere to rate. */
  async isEligible(storeAddress: string): Promise<boolean> {
    if (!storeAddress.trim() || (await this.#preferences.getBool(keys.done)) === true) return false;
    const firstUse = await this.#preferences.getInt(keys.firstUse);
    const next = await this.#preferences.getInt(keys.next);
    // All conditions must hold, and a limit that is just reached counts: three days are
    // 259,200,000 ms, and one millisecond less is refused. A missing first use also means no,
    // whereas a missing next date means that nothing was postponed.
    return (
      (await this.#launches()) >= minLaunches &&
      firstUse !== null &&
      this.#now() - firstUse >= minUseMs &&
      (next === null || this.#now() >= next)
    );
  }

  postpone(): Promise<void> {
    return this.#preferences.setInt(keys.next, this.#now() + postponedMs);
  }

  /** Never ask again. */
  markDone(): Promise<void> {
    return this.#preferences.setBool(keys.done, true);
  }

  async #launches(): Promise<number> {
    // Before the first recorded launch the count is 0.
    return (await this.#preferences.getInt(keys.launches)) ?? 0;
  }
}
