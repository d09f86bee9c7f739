/*
 * Turns a network and its unit ids into ad unit objects by looking the network up in one table for
 * each kind of ad. The tables need not name every network: one without an entry yields no unit
 * instead of an error, which means a shorter list for full-screen ads and null for banners.
 */
import type { AdEventHub, AdNetwork } from "./ad_events.ts";
import type { AdNetworkIds } from "./ad_ids.ts";
import type { AdSdk } from "./ad_sdk.ts";
import type { BannerAdUnit, FullScreenAdUnit } from "./ad_unit.ts";
import { AppLovinBannerUnit, AppLovinInterstitialUnit, AppLovinRewardedUnit } from "./app_lovin_units.ts";
import { FacebookBannerUnit, FacebookFullscreenUnit } from "./facebook_units.ts";
import { LevelPlayBannerUnit, LevelPlayInterstitialUnit } from "./level_play_units.ts";

type FullScreenMaker = (id: string, sdk: AdSdk, events: AdEventHub) => FullScreenAdUnit;

const interstitials: Partial<Record<AdNetwork, FullScreenMaker>> = {
  appLovin: (...unit) => new AppLovinInterstitialUnit(...unit),
  facebook: (...unit) => new FacebookFullscreenUnit("interstitial", ...unit),
  ironSource: (...unit) => new LevelPlayInterstitialUnit(...unit),
};
const rewarded: Partial<Record<AdNetwork, FullScreenMaker>> = {
  appLovin: (...unit) => new AppLovinRewardedUnit(...unit),
  facebook: (...unit) => new FacebookFullscreenUnit("rewarded", ...unit),
};
const banners = { appLovin: AppLovinBannerUnit, facebook: FacebookBannerUnit, ironSource: LevelPlayBannerUnit };

export function createFullScreenUnits(
  network: AdNetwork,
  { interstitialId, rewardedId }: AdNetworkIds,
  withRewarded: boolean,
  sdk: AdSdk,
  events: AdEventHub,
): FullScreenAdUnit[] {
  // ironSource with both ids and `withRewarded` true gives just the interstitial, because
  // `rewarded` has no maker for it. The filter removes the null of a skipped id as well as the
  // undefined of a missing maker.
  return [
    interstitialId ? interstitials[network]?.(interstitialId, sdk, events) : null,
    rewardedId && withRewarded ? rewarded[network]?.(rewardedId, sdk, events) : null,
  ].filter((unit) => unit != null);
}

export function createBannerUnit(network: AdNetwork, id: string, sdk: AdSdk, events: AdEventHub): BannerAdUnit | null {
  // The cast hides that the lookup may give undefined, so the check below has to stay although the
  // types don't ask for it.
  const Unit = banners[network as keyof typeof banners];
  return Unit ? new Unit(id, sdk, events) : null;
}
