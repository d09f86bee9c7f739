/*
 * Loads interstitials network by network in order of priority and chooses which one to show. A
 * pass initialises a network, loads its unit and stops at the first ad; if none comes, a timer
 * starts another pass when the earliest backoff ends. Events from the units lead back in here: a
 * closed or failed presentation schedules a reload, and an ad that arrives after its wait is kept
 * or dropped. At most one pass runs at a time, and whether an ad is ready is read from the units
 * themselves.
 */
import { errorText, log } from "../../shared/log.ts";
import { type AdEvent, AdEventHub, type AdNetwork } from "../networks/ad_events.ts";
import type { AdIdProvider } from "../networks/ad_ids.ts";
import type { AdSdk } from "../networks/ad_sdk.ts";
import type { BannerAdUnit, FullScreenAdUnit } from "../networks/ad_unit.ts";
import { createBannerUnit, createFullScreenUnits } from "../networks/create_units.ts";
import { within } from "../within.ts";
import { AdLogger } from "./ad_logger.ts";
import { NetworkRetryBackoff } from "./retry_backoff.ts";

interface MediatorConfiguration {
  readonly ids: AdIdProvider;
  readonly enableLogger: boolean;
  /** The networks whose interstitials are wanted, the best first. */
  readonly priorityInterstitial: readonly AdNetwork[];
  readonly preloadRewarded: boolean;
  readonly loadTimeoutMs: number;
  readonly reloadDelayMs: number;
  readonly retryBaseMs: number;
  readonly retryMaxMs: number;
}

const silence = "The ad network does not answer";

type Timer = ReturnType<typeof setTimeout> | undefined;

/** Keeps one interstitial ready, from the first network that has one. */
export class AdsMediator {
  readonly events = new AdEventHub();
  readonly #sdk: AdSdk;
  /**
   * Has to stand below the hub, because fields are set in the order they are written.
   */
  readonly #logger = new AdLogger(this.events);
  readonly #initialised = new Map<AdNetwork, Promise<void>>();
  readonly #units: FullScreenAdUnit[] = [];
  #configuration: MediatorConfiguration | null = null;
  #order: readonly AdNetwork[] = [];
  #backoff = new NetworkRetryBackoff(30_000, 900_000);
  #currentPass: Promise<void> | null = null;
  /** Grows with each configuration: a pass of an older one stops. */
  #generation = 0;
  /**
   * The network that a pass is waiting for now, which tells #follow an expected ad from a late
   * one.
   */
  #loadingNetwork: AdNetwork | null = null;
  #retryTimer: Timer;
  #reloadTimer: Timer;

  constructor(sdk: AdSdk) {
    this.#sdk = sdk;
    // Other unit types are ignored, or closing a rewarded ad would start a reload of
    // interstitials.
    this.events.listen((event) => {
      if (event.adUnitType === "interstitial") this.#follow(event);
    });
  }

  get ids(): AdIdProvider | null {
    return this.#configuration?.ids ?? null;
  }

  configure(configuration: MediatorConfiguration): void {
    const { ids, priorityInterstitial, enableLogger, retryBaseMs, retryMaxMs } = configuration;
    this.#generation++;
    clearTimeout(this.#retryTimer);
    clearTimeout(this.#reloadTimer);
    // Duplicates and networks with no id or a blank one go, so a pass doesn't ask a network twice.
    // The first mention decides the rank.
    this.#order = [...new Set(priorityInterstitial)].filter((network) => ids.idsFor(network)?.interstitialId?.trim());
    this.#logger.enable(enableLogger);
    this.#configuration = configuration;
    this.#backoff = new NetworkRetryBackoff(retryBaseMs, retryMaxMs);
    void this.ensureInterstitial();
  }

  /** Ends when an interstitial is ready, or no network has one. */
  async ensureInterstitial(): Promise<void> {
    if (this.#firstLoaded()) return;
    // Callers that come during a pass share it. It is cleared even after a failure, so that a
    // later call can start anew.
    this.#currentPass ??= this.#runLoadPass(this.#generation).finally(() => {
      this.#currentPass = null;
    });
    await this.#currentPass;
  }

  get hasLoadedInterstitial(): boolean {
    return this.#firstLoaded() !== null;
  }

  /** Answers whether one was ready. */
  showInterstitial(): boolean {
    const unit = this.#firstLoaded();
    if (unit) {
      // The unit gives up its ad before presenting it, so hasLoadedInterstitial can turn false at
      // once.
      unit.show();
      return true;
    }
    for (const { network, type } of this.#orderedInterstitials()) {
      log(`AdNetwork.${network} AdUnitType.${type} was not loaded, so called loading`);
    }
    // Loading goes on in the background; this call still answers false, and a later one may find
    // the ad.
    void this.ensureInterstitial();
    return false;
  }

  /** Null when the network has no banner. Whoever asks disposes of it. */
  createBannerUnit(network: AdNetwork): BannerAdUnit | null {
    const id = this.ids?.idsFor(network)?.bannerId;
    return id ? createBannerUnit(network, id, this.#sdk, this.events) : null;
  }

  /** Once for each network; one that failed is tried again. */
  ensureNetworkInitialized(network: AdNetwork): Promise<void> {
    let initialised = this.#initialised.get(network);
    if (!initialised) {
      initialised = this.#initialise(network);
      // The promise is stored before it settles, so that simultaneous callers share one
      // initialisation. Only a failure removes it, and the caller still gets the rejection.
      this.#initialised.set(network, initialised);
      initialised.catch(() => this.#initialised.delete(network));
    }
    return initialised;
  }

  async #initialise(network: AdNetwork): Promise<void> {
    const ids = this.ids?.idsFor(network);
    if (!ids || !this.#configuration) throw new Error(`${network} is not configured`);
    const { loadTimeoutMs, preloadRewarded } = this.#configuration;
    // A rejection counts as not ready, so the event goes out in that case too, before the error is
    // thrown.
    const isReady = await within(loadTimeoutMs, this.#sdk.initialise(ids.appId), silence).catch(() => false);
    this.events.emit({ type: "adNetworkInitialized", adNetwork: network, adUnitType: null, data: isReady });
    if (!isReady) throw new Error(`${network} does not know the application`);
    const units = createFullScreenUnits(network, ids, preloadRewarded, this.#sdk, this.events);
    this.#units.push(...units);
    // Interstitials aren't loaded here, since a pass asks for them one network at a time.
    for (const unit of units) if (unit.type === "rewarded") void unit.load();
  }

  async #runLoadPass(generation: number): Promise<void> {
    for (const network of this.#order) {
      if (generation !== this.#generation) return;
      // A late ad may have arrived while the pass was waiting for another network.
      if (this.#firstLoaded()) return;
      // A network still in its backoff is skipped without a new failure, which would double its
      // wait. At the exact retry time it is asked again.
      if ((this.#backoff.retryAt(network) ?? 0) > Date.now()) continue;
      try {
        await this.ensureNetworkInitialized(network);
      } catch (error) {
        this.#backoff.recordFailure(network);
        log(`Could not initialize ${network}: ${errorText(error)}`);
        continue;
      }
      const unit = this.#interstitialOf(network);
      if (unit && (await this.#load(unit, generation))) return;
      // Counted here once for each network and pass; #follow ignores adFailedToLoad, so the same
      // failure isn't counted twice.
      this.#backoff.recordFailure(network);
    }
    this.#scheduleRetry();
  }

  /** Answers whether the pass has come to its end. */
  async #load(unit: FullScreenAdUnit, generation: number): Promise<boolean> {
    const { network } = unit;
    this.#loadingNetwork = network;
    // The unit reports a failed load as an event, so the outcome is read from isLoaded below.
    // Running out of time doesn't cancel the load, and its ad may still come.
    await within(this.#configuration!.loadTimeoutMs, unit.load(), silence).catch(() => {});
    if (this.#loadingNetwork === network) this.#loadingNetwork = null;
    // An outdated pass ends here without recording a failure in the newer backoff.
    if (generation !== this.#generation) return true;
    // This may be another network's ad: a better one that was given up on can arrive while this
    // unit is loading.
    const first = this.#firstLoaded();
    if (!first) return false;
    // A network further down may have been quicker; the best one stays.
    for (const other of this.#orderedInterstitials()) if (other !== first && other.isLoaded) other.dispose();
    this.#noteSuccess(first.network);
    return true;
  }

  #follow({ type, adNetwork }: AdEvent): void {
    if (type === "adLoaded") {
      // The waiting #load judges this ad itself. A late one is kept if its network now ranks first
      // among the loaded, and is dropped otherwise.
      if (adNetwork === this.#loadingNetwork) return;
      // Later than anybody waited for it.
      if (this.#firstLoaded()?.network === adNetwork) this.#noteSuccess(adNetwork);
      else this.#interstitialOf(adNetwork)?.dispose();
      return;
    }
    // Recorded before the reload is planned, so that the next pass skips this network while its
    // backoff lasts.
    if (type === "adFailedToShow") this.#backoff.recordFailure(adNetwork);
    if (type !== "adDismissed" && type !== "adFailedToShow") return;
    clearTimeout(this.#reloadTimer);
    this.#reloadTimer = setTimeout(() => void this.ensureInterstitial(), this.#configuration?.reloadDelayMs);
  }

  #noteSuccess(network: AdNetwork): void {
    this.#backoff.reset(network);
    // With an ad ready, the planned retry has nothing left to do.
    clearTimeout(this.#retryTimer);
  }

  #scheduleRetry(): void {
    // Networks without a failure have no time and are left out. With retries due in 30 s and 120
    // s, the timer is set for 30 s.
    const times = this.#order.map((network) => this.#backoff.retryAt(network)).filter((time) => time !== null);
    clearTimeout(this.#retryTimer);
    if (times.length === 0 || this.#firstLoaded()) return;
    // A time that passed while other networks were being asked gives 0 and not a negative delay.
    const delay = Math.max(0, Math.min(...times) - Date.now());
    this.#retryTimer = setTimeout(() => void this.ensureInterstitial(), delay);
  }

  #interstitialOf(network: AdNetwork): FullScreenAdUnit | undefined {
    // Finds nothing until the network has been initialised, as its units are created then.
    return this.#units.find((unit) => unit.network === network && unit.type === "interstitial");
  }

  #orderedInterstitials(): FullScreenAdUnit[] {
    // Sorted by priority and not by arrival, which is why the first loaded unit is also the best
    // one.
    return this.#order.map((network) => this.#interstitialOf(network)).filter((unit) => unit !== undefined);
  }

  #firstLoaded(): FullScreenAdUnit | null {
    return this.#orderedInterstitials().find((unit) => unit.isLoaded) ?? null;
  }
}
