import type { AdNetwork } from "./ad_events.ts";

/** Of the application with one network; null for units that there aren't. */
export interface AdNetworkIds {
  readonly appId: string;
  readonly interstitialId: string | null;
  readonly rewardedId: string | null;
  readonly bannerId: string | null;
  readonly nativeId: string | null;
}

export interface AdIdProvider {
  /** Null for a network that isn't configured. */
  idsFor(network: AdNetwork): AdNetworkIds | null;
}
