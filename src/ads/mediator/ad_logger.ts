/*
 * Turns ad events into readable log lines. Enabling subscribes one listener to the event hub,
 * which passes each event through two pure functions, one for the text and one for the level. The
 * single piece of state is the function that ends the current subscription.
 */
import { log } from "../../shared/log.ts";
import type { AdEvent, AdEventHub } from "../networks/ad_events.ts";

/** Writes what happens to ads into the developer log, while it is on. */
export class AdLogger {
  readonly #events: AdEventHub;
  #stop = () => {};

  constructor(events: AdEventHub) {
    this.#events = events;
  }

  enable(isOn: boolean): void {
    // The earlier subscription ends first, or enabling twice would write each event twice.
    this.#stop();
    this.#stop = isOn ? this.#events.listen((event) => log(lineFor(event), levelOf(event))) : () => {};
  }
}

function levelOf({ type, data }: AdEvent) {
  // An initialisation has no failure type of its own, so data other than true marks it as an
  // error.
  const isError = type.startsWith("adFailed") || (type === "adNetworkInitialized" && data !== true);
  return isError ? { level: 1000 } : {};
}

function lineFor({ type, adNetwork, adUnitType, data, error }: AdEvent): string {
  switch (type) {
    case "adNetworkInitialized":
      return data === true
        ? `${adNetwork} has been initialized and is ready to use.`
        : `${adNetwork} could not be initialized.`;
    case "adLoaded":
      return `${adUnitType} ads for ${adNetwork} have been loaded.`;
    case "adDismissed":
      return `${adUnitType} ad for ${adNetwork} has been dismissed.`;
    case "adShowed":
      return `${adUnitType} ad for ${adNetwork} has been shown.`;
    case "adFailedToLoad":
      return `${adUnitType} ads for ${adNetwork} could not be loaded.\nERROR: ${error ?? null}`;
    case "adFailedToShow":
      return `${adUnitType} ad for ${adNetwork} could not be showed.\nERROR: ${error ?? null}`;
    case "earnedReward": {
      // Missing data or fields are written as null, which gives "User has earned null of null".
      const { rewardAmount = null, rewardType = null } = (data ?? {}) as Record<string, unknown>;
      return `User has earned ${rewardAmount} of ${rewardType} from ${adNetwork}`;
    }
  }
}
