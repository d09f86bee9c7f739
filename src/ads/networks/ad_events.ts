export const adNetworks = ["any", "facebook", "appLovin", "ironSource", "unity"] as const;
/** "any" is none of them. */
export type AdNetwork = (typeof adNetworks)[number];
export type AdUnitType = "banner" | "interstitial" | "rewarded";

type AdEventType =
  | "adNetworkInitialized"
  | "adLoaded"
  | "adDismissed"
  | "adShowed"
  | "adFailedToLoad"
  | "adFailedToShow"
  | "earnedReward";

export interface AdEvent {
  readonly type: AdEventType;
  readonly adNetwork: AdNetwork;
  /** Null when the event is about the network. */
  readonly adUnitType: AdUnitType | null;
  readonly data?: unknown;
  readonly error?: string;
}

/** Tells everybody who listens what happens to ads. */
export class AdEventHub {
  readonly #listeners = new Set<(event: AdEvent) => void>();

  listen(listener: (event: AdEvent) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  emit(event: AdEvent): void {
    for (const listener of [...this.#listeners]) listener(event);
  }
}
