/*
 * Counts the active leases of the whole module and tells the platform whether there are any. The
 * updates form one promise chain, so calls to the platform never overlap.
 */
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

let holders = 0;
let updates: Promise<void> = Promise.resolve();

/** The screen stays on while at least one view wants it. */
export class WakelockLease {
  #isActive = false;
  #isReleased = false;

  setActive(isActive: boolean): void {
    if (this.#isReleased || isActive === this.#isActive) return;
    this.#isActive = isActive;
    // Reached only when the lease flips, so each one counts at most once.
    holders += isActive ? 1 : -1;
    updates = updates.then(applyHolders);
  }

  /** For good. */
  release(): void {
    this.setActive(false);
    // Set last, since `setActive` ignores a released lease and would leave it counted.
    this.#isReleased = true;
  }
}

/**
 * Reads the count when its turn comes, not when it was queued. It catches its own failure, because
 * a rejected link would keep all later updates from running.
 */
async function applyHolders(): Promise<void> {
  try {
    await platform().window.setWakelock(holders > 0);
  } catch (error) {
    log(`Unable to update Tarvix wakelock: ${errorText(error)}`);
  }
}
