/*
 * Asks the platform over the cast channel to start or stop a guard service, and remembers whether
 * it is on. Starting and stopping share one private method, which changes the flag only after an
 * ok answer. A delayed stop holds a timer, and the guard counts as active until that timer fires
 * or is cleared.
 */
import { castFailure } from "../../cast/models/read_failure.ts";
import { channelNames, MissingMethodError, platform } from "../../platform/index.ts";
import { log } from "../../shared/log.ts";

const stopDelayMs = 8000;

/** Keeps the application going without its window while it passes films on. */
export class GatewayGuard {
  #isOn = false;
  #stopTimer: ReturnType<typeof setTimeout> | null = null;

  get isActive(): boolean {
    return this.#isOn || this.#stopTimer !== null;
  }

  async start(shown: { mediaTitle: string; receiverName: string }): Promise<void> {
    await this.#set(shown);
  }

  /** A page before this one has started it. */
  adopt(): void {
    this.#isOn = true;
  }

  async stop(): Promise<void> {
    if (this.#isOn) await this.#set(null);
  }

  /** The next film often follows at once. */
  stopSoon(isNeeded: () => boolean): void {
    this.keep();
    this.#stopTimer = setTimeout(() => {
      this.#stopTimer = null;
      // The need is asked for when the delay is over, not when the stop was planned, so a film
      // begun meanwhile keeps the service.
      if (!isNeeded()) this.stop().catch((error) => log(`The Cast gateway service goes on: ${error}`));
    }, stopDelayMs);
  }

  keep(): void {
    if (this.#stopTimer !== null) clearTimeout(this.#stopTimer);
    this.#stopTimer = null;
  }

  /** Null ends it. */
  async #set(shown: { mediaTitle: string; receiverName: string } | null): Promise<void> {
    try {
      const { invoke } = platform().channel(channelNames.cast);
      const answer = await (shown ? invoke("startGatewayGuard", shown) : invoke("stopGatewayGuard"));
      if (!answer.ok) {
        throw castFailure("gatewayFailed", answer.message || "Android could not update the Cast gateway service.");
      }
      this.#isOn = shown !== null;
    } catch (error) {
      // A platform without this method leaves the flag as it was; other errors reach the caller.
      if (!(error instanceof MissingMethodError)) throw error;
    }
  }
}
