import { type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";

/** Runs the content engine's start. */
export class SplashController {
  readonly #failed = signal(false);
  #running = false;

  readonly startupFailed: ReadonlySignal<boolean> = this.#failed;

  /** While a start is under way, its wait for another try ends at once. */
  async start(): Promise<void> {
    const startup = find("contentEngineStartup");
    this.#failed.value = false;
    if (this.#running) {
      startup.wakeStartupRetry();
      return;
    }
    this.#running = true;
    try {
      await startup.runStartup();
    } catch (error) {
      log(`The start failed: ${errorText(error)}`);
      this.#failed.value = true;
    } finally {
      this.#running = false;
    }
  }
}
