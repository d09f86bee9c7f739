/*
 * Runs the timing of the review card, from counting the launch to storing the answer. Starting it
 * counts the launch and, if the user may be asked, sets a timer; when that fires, the conditions
 * are checked again and the card is shown or the check is put off. One timer field serves the
 * waiting and the display time, as the two never overlap. What was counted or shown is kept
 * outside the class, so that a new instance in the same run knows of it.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { engineConfiguration } from "../../content_engine/startup/engine_configuration.ts";
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { openUriExternally } from "../open_externally.ts";
import { RatePromptStore } from "./rate_prompt_store.ts";

export interface RatePromptTimes {
  readonly firstDelayMs: number;
  readonly displayMs: number;
}

const retryMs = 20_000;

/** Of this run, however often the main layout is built. */
const run = { launchCounted: false, shownThisRun: false };

/** Decides when the card that asks for a review shows: once in a run at most. */
export class RatePrompt {
  readonly #times: RatePromptTimes;
  /** Whether the page around the card is the one in front. */
  readonly #isPageInFront: () => boolean;
  readonly #visible = signal(false);
  #store: RatePromptStore | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isDisposed = false;

  readonly visible: ReadonlySignal<boolean> = this.#visible;

  constructor(times: RatePromptTimes, isPageInFront: () => boolean) {
    this.#times = times;
    this.#isPageInFront = isPageInFront;
  }

  async start(): Promise<void> {
    const store = await RatePromptStore.load();
    // Set before the wait below, so that a second instance starting meanwhile doesn't count the
    // launch again.
    if (!run.launchCounted) {
      run.launchCounted = true;
      await store.recordLaunch();
    }
    // Disposal is looked at last because it can happen during the reads; a timer set after it
    // would no longer be cleared.
    if (run.shownThisRun || !(await store.isEligible(storeAddress())) || this.#isDisposed) return;
    this.#store = store;
    this.#checkIn(this.#times.firstDelayMs);
  }

  /** Opens the store page; when that fails the user is asked again another time. */
  async rate(): Promise<void> {
    await this.#close(await openUriExternally(storeAddress().trim()));
  }

  dismiss(): Promise<void> {
    return this.#close(false);
  }

  dispose(): void {
    this.#isDisposed = true;
    clearTimeout(this.#timer);
  }

  #checkIn(delayMs: number): void {
    this.#timer = setTimeout(() => {
      this.#check().catch((error) => log(`The review was not asked for: ${errorText(error)}`));
    }, delayMs);
  }

  async #check(): Promise<void> {
    // Asked again because the stored values and the store address may have changed during the
    // delay.
    if (run.shownThisRun || !(await this.#store?.isEligible(storeAddress())) || this.#isDisposed) return;
    // With a first delay of 180 seconds the checks come at about 180, 200, 220 seconds and so on,
    // until the page is in front and the application is resumed.
    if (!this.#isPageInFront() || platform().lifecycle.state !== "resumed") {
      this.#checkIn(retryMs);
      return;
    }
    run.shownThisRun = true;
    this.#visible.value = true;
    // A card left unanswered counts as dismissed and is postponed like a refusal.
    this.#timer = setTimeout(() => void this.dismiss(), this.#times.displayMs);
  }

  async #close(isRated: boolean): Promise<void> {
    // Only the first answer counts. If the display time runs out while the store page is still
    // opening, the later result is ignored.
    if (!this.#visible.value) return;
    clearTimeout(this.#timer);
    this.#visible.value = false;
    if (isRated) await this.#store?.markDone();
    else await this.#store?.postpone();
  }
}

function storeAddress(): string {
  return engineConfiguration.value?.remoteConfig.urlPlayStore ?? "";
}
