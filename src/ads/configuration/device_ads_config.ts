import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";

const tvPlacements = ["details", "backPlayervideo"];

/** The settings for this kind of device; null on a TV that has none of its own, and so no ads. */
export function selectDeviceAdsConfig(config: JsonObject, isTv: boolean): JsonObject | null {
  const { tv, ...settings } = config;
  if (!isTv) return settings;
  if (!isJsonObject(tv)) return null;
  const all: JsonObject = { ...settings, ...tv };
  const counts = all.everyScreenIntertitialAd;
  return {
    ...all,
    onLaunch: tv.onLaunch === true,
    everyScreenIntertitialAd: isJsonObject(counts)
      ? Object.fromEntries(Object.entries(counts).filter(([placement]) => tvPlacements.includes(placement)))
      : counts,
    bannerPlacements: {},
    priorityBanner: [],
    preferNativeBanners: false,
    preloadRewardedAds: false,
  };
}
