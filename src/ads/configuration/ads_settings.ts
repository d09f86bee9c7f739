/*
 * Turns the loosely typed ads configuration into settings with defaults filled in. The reader
 * first rejects a few values of the wrong kind, then passes the others through small helpers, each
 * with its own leniency: a bad number falls back to its default and an unknown network is dropped,
 * but a count that is no number throws. Nothing is kept between calls.
 */
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import { type AdNetwork, adNetworks } from "../networks/ad_events.ts";

/**
 * Fields ending in Ms have already been multiplied by 1000; those ending in Seconds are still
 * whole seconds.
 */
export interface AdsSettings {
  readonly priorityInterstitial: readonly AdNetwork[];
  readonly priorityBanner: readonly AdNetwork[];
  /**
   * On unless the configuration says false, whereas the other switches are off unless it says
   * true.
   */
  readonly preferNativeBanners: boolean;
  readonly enableLogger: boolean;
  readonly preloadRewarded: boolean;
  readonly loadTimeoutMs: number;
  readonly retryBaseMs: number;
  readonly retryMaxMs: number;
  readonly reloadDelayMs: number;
  /** At each place, an ad for every so many requests. */
  readonly counts: ReadonlyMap<string, number>;
  readonly cooldownMs: number;
  readonly bannerPlacements: ReadonlySet<string>;
  readonly backAdMinWatchSeconds: number;
  readonly onLaunch: boolean;
  readonly launchWaitSeconds: number;
  /** How long the next start may hold back its first frame. */
  readonly launchHoldSeconds: number;
}

/** Fails when a setting that must be there isn't, or one is of a kind that can't be meant. */
export function readAdsSettings(config: JsonObject): AdsSettings {
  requireKind(config.fbTestMode, "fbTestMode", "boolean");
  requireKind(config.enableLogger, "enableLogger", "boolean");
  // A missing or null id passes because a text takes its place; the two booleans above must be
  // present.
  requireKind(config.fbTestingId ?? "", "fbTestingId", "string");
  // The smallest value is 1, so a configured 0 gives the default and not a wait of no length.
  const seconds = (name: string, otherwise: number) => wholeOr(config[name], 1, otherwise);
  const onLaunch = config.onLaunch === true;
  // Read ahead of the result because it also caps launchHoldSeconds: with a wait of 8, a hold of
  // 20 becomes 8.
  const launchWaitSeconds = seconds("launchWaitSeconds", 8);
  return {
    priorityInterstitial: networksOf(config.priorityInterstitial),
    priorityBanner: networksOf(config.priorityBanner),
    preferNativeBanners: config.preferNativeBanners !== false,
    enableLogger: config.enableLogger === true,
    preloadRewarded: config.preloadRewardedAds === true,
    loadTimeoutMs: seconds("interstitialLoadTimeoutSeconds", 12) * 1000,
    retryBaseMs: seconds("adRetryBaseSeconds", 30) * 1000,
    retryMaxMs: seconds("adRetryMaxSeconds", 900) * 1000,
    reloadDelayMs: seconds("adReloadDelaySeconds", 2) * 1000,
    counts: countsOf(config.everyScreenIntertitialAd ?? {}),
    cooldownMs: wholeOr(config.interstitialCooldownSeconds, 0, 180) * 1000,
    bannerPlacements: placementsOf(config.bannerPlacements),
    backAdMinWatchSeconds: seconds("backAdMinWatchSeconds", 30),
    onLaunch,
    launchWaitSeconds,
    launchHoldSeconds: onLaunch ? Math.min(wholeOr(config.launchHoldSeconds, 0, 0), launchWaitSeconds) : 0,
  };
}

function requireKind(value: unknown, name: string, kind: "boolean" | "string"): void {
  if (typeof value !== kind) throw new TypeError(`The ads configuration needs "${name}" as a ${kind}`);
}

function wholeOr(value: unknown, smallest: number, otherwise: number): number {
  const whole = typeof value === "number" && Number.isFinite(value) ? Math.trunc(value) : -1;
  // The raw value is checked too, since -0.5 truncates to -0, which would pass for a smallest of
  // 0. With a smallest of 1, 12.9 gives 12 and 0.5 gives the default.
  return whole >= smallest && (value as number) >= 0 ? whole : otherwise;
}

function networksOf(value: unknown): AdNetwork[] {
  const names = Array.isArray(value) ? value.map(String) : [];
  // Order and duplicates stay as configured; the order is the priority.
  return names.filter((name): name is AdNetwork => (adNetworks as readonly string[]).includes(name));
}

function countsOf(value: unknown): Map<string, number> {
  if (!isJsonObject(value)) throw new TypeError('The ads configuration needs "everyScreenIntertitialAd" as an object');
  return new Map(
    Object.entries(value).map(([placement, count]) => {
      if (typeof (count ?? 0) !== "number") throw new TypeError(`The count of "${placement}" is no number`);
      // A null count becomes 0 and 3.7 becomes 3; negative numbers pass through unchanged.
      return [placement, Math.trunc(Number(count ?? 0))];
    }),
  );
}

function placementsOf(value: unknown): Set<string> {
  const places = isJsonObject(value) ? Object.entries(value) : [];
  // Just true and 1 switch a place on; a text such as "true" doesn't.
  return new Set(places.filter(([, isOn]) => isOn === true || isOn === 1).map(([placement]) => placement));
}
