import { channelNames, platform } from "../platform/index.ts";
import { find } from "../services/registry.ts";
import { isJsonObject, type JsonObject } from "../shared/json/ordered_json.ts";
import { errorText, log } from "../shared/log.ts";
import type { ItemBox } from "../shared/messages/index.ts";
import { overlays } from "../ui_kit/index.ts";
import { AdIdManager } from "./configuration/ad_id_manager.ts";
import { type AdsSettings, readAdsSettings } from "./configuration/ads_settings.ts";
import { selectDeviceAdsConfig } from "./configuration/device_ads_config.ts";
import { AdsMediator } from "./mediator/ads_mediator.ts";
import type { AdNetwork } from "./networks/ad_events.ts";
import { InterstitialPacer } from "./placements/interstitial_pacer.ts";
import { LaunchAdState } from "./placements/launch_ad_state.ts";
import { consumeFirstLaunch, keepLaunchHold, releaseLaunchHold } from "./placements/launch_hold.ts";
import { nextInterstitialEvent } from "./placements/next_interstitial_event.ts";
import { hostAdSdk } from "./views/host_ad_sdk.ts";

declare module "../services/registry.ts" {
  interface Services {
    adsManager: AdsManager;
  }
}

/** A page to open, and the place in the application that it counts as. */
export interface RouteRequest {
  /** Such as "/details/12"; "/back" closes the page in front. */
  readonly route: string;
  readonly screen: string;
  readonly arguments: ItemBox | null;
  readonly kind: "toNamed";
}

interface AdsSurroundings {
  readonly isTv: boolean;
  /** Whether something plays that an ad must not interrupt by itself. */
  isPlaying(): boolean;
}

const longestAdMs = 120_000;
/** An ad that doesn't even begin to show is in nobody's way for longer. */
const longestSilenceMs = 3000;
const lookAgainMs = 250;

/** Decides when the application shows an ad. Without a configuration there are none, and nothing waits for one. */
export class AdsManager {
  readonly mediator = new AdsMediator(hostAdSdk);
  readonly #surroundings: AdsSurroundings;
  readonly #pacer = new InterstitialPacer();
  readonly #launch = new LaunchAdState();
  #settings: AdsSettings | null = null;
  #configuring: Promise<void> | null = null;
  #isLaunchRunning = false;
  #stopFollowing = () => {};

  constructor(surroundings: AdsSurroundings) {
    this.#surroundings = surroundings;
    this.mediator.events.listen(({ type, adUnitType }) => {
      const isGone = type === "adDismissed" || type === "adFailedToShow";
      if (isGone && adUnitType !== "banner") tellPlayer(false);
    });
  }

  dispose(): void {
    this.#stopFollowing();
  }

  /** Whoever leaves a player sooner sees no ad for it. */
  get backAdMinWatchSeconds(): number {
    return this.#settings?.backAdMinWatchSeconds ?? 30;
  }

  get priorityBanner(): readonly AdNetwork[] {
    return this.#settings?.priorityBanner ?? [];
  }

  get preferNativeBanners(): boolean {
    return this.#settings?.preferNativeBanners ?? true;
  }

  isBannerEnabled(placement: string): boolean {
    return !this.#surroundings.isTv && (this.#settings?.bannerPlacements.has(placement) ?? false);
  }

  /** Takes the engine's ads configuration, the first one that can be read; null turns ads off. */
  async configureAds(configuration: JsonObject | null): Promise<void> {
    if (!configuration) log("AdsManager: ads_config_missing (app.js has no adIdManager)");
    const config = configuration?.config;
    const settings = isJsonObject(config) ? selectDeviceAdsConfig(config, this.#surroundings.isTv) : null;
    if (!configuration || !settings) return this.#finishLaunch();
    if (this.#configuring) return this.#configuring;
    this.#configuring = this.#applySettings(settings, configuration);
    try {
      await this.#configuring;
    } catch (error) {
      this.#configuring = null;
      releaseLaunchHold();
      throw error;
    }
    void this.runLaunchInterstitial();
  }

  /** Opens the page, which may have to wait until an ad covers the screen. */
  async navigateWithInterstitial(request: RouteRequest): Promise<void> {
    // They would lie over the page; later the ad would be among them
    if (request.route !== "/back") overlays.closeAll();
    if (this.#pacer.shouldShow(request.screen)) {
      const event = nextInterstitialEvent(this.mediator.events, "any", longestSilenceMs);
      if (this.#showNow()) await event.happened;
      event.cancel();
    }
    openPage(request, this.#surroundings.isTv);
  }

  /** Answers whether an ad shows. */
  showPlacement(placement: string): boolean {
    return this.#pacer.shouldShow(placement) && this.#showNow();
  }

  /** Ends when the ad is gone; answers whether there was one. */
  async showPlacementAndWait(placement: string, beforeShow?: () => Promise<void>): Promise<boolean> {
    if (!this.#pacer.shouldShow(placement)) return false;
    if (beforeShow && this.mediator.hasLoadedInterstitial) {
      await beforeShow().catch((error) => log(`Nothing made room for an ad: ${errorText(error)}`));
    }
    const end = nextInterstitialEvent(this.mediator.events, ["adDismissed", "adFailedToShow"], longestAdMs);
    const isShown = this.#showNow();
    if (isShown) await end.happened;
    end.cancel();
    return isShown;
  }

  /** Shows the first ad that is ready soon after the start, unless something plays. */
  async runLaunchInterstitial(): Promise<void> {
    if (this.#isLaunchRunning) return;
    this.#isLaunchRunning = true;
    const isFirst = this.#launch.isDue && (await consumeFirstLaunch());
    while (!isFirst && this.#launch.isDue && !this.#isPlaying()) {
      if (platform().lifecycle.state === "resumed" && this.mediator.hasLoadedInterstitial) {
        if (this.#launch.allowsShow(this.#pacer.lastShownAt)) this.#showNow();
        break;
      }
      await new Promise((looked) => setTimeout(looked, lookAgainMs));
    }
    this.#isLaunchRunning = false;
    this.#finishLaunch();
  }

  async #applySettings(config: JsonObject, configuration: JsonObject): Promise<void> {
    const settings = readAdsSettings(config);
    this.mediator.configure({ ids: new AdIdManager(configuration), ...settings });
    this.#settings = settings;
    this.#pacer.configure(settings.cooldownMs, settings.counts);
    this.#launch.configure(settings.onLaunch, settings.launchWaitSeconds * 1000);
    keepLaunchHold(settings.launchHoldSeconds);
    if (!settings.onLaunch) return;
    this.#stopFollowing();
    this.#stopFollowing = platform().lifecycle.onChange((state) => {
      if (state === "paused" && !this.#isPlaying()) this.#launch.rememberBackgrounded();
      if (state === "resumed" && this.#launch.rearmAfterBackground()) void this.runLaunchInterstitial();
    });
  }

  #finishLaunch(): void {
    this.#launch.finish();
    releaseLaunchHold();
  }

  #isPlaying(): boolean {
    const route = find("navigator").currentRoute.peek().split("?")[0];
    return route === "/playervideo" || this.#surroundings.isPlaying();
  }

  #showNow(): boolean {
    if (!this.mediator.showInterstitial()) return false;
    this.#pacer.markShown();
    tellPlayer(true);
    return true;
  }
}

function openPage({ route, arguments: args }: RouteRequest, isTv: boolean): void {
  const navigator = find("navigator");
  const isTitle = (name = "") => name.startsWith("/details/");
  if (route === "/back") {
    navigator.back();
    return;
  }
  if (route === navigator.currentRoute.peek()) return;
  // With a remote control the way back would be long
  if (isTv && isTitle(route) && isTitle(navigator.pages.peek().at(-1)?.name)) void navigator.offNamed(route, args);
  else void navigator.toNamed(route, args);
}

/** A film in a small window waits, unseen, while an ad shows. */
function tellPlayer(isAdShowing: boolean): void {
  platform()
    .channel(channelNames.nativePlayer)
    .invoke("adShowing", isAdShowing)
    .catch(() => {});
}
