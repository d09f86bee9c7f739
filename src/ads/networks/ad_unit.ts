import type { AdCreative } from "../../shared/channels/ads.ts";
import type { AdEvent, AdEventHub, AdNetwork, AdUnitType } from "./ad_events.ts";
import { type AdSdk, refusalOf, type SdkRefusal } from "./ad_sdk.ts";

/** One ad unit of one network, which has at most one ad ready. Failures become events. */
abstract class AdUnit {
  abstract readonly network: AdNetwork;
  abstract readonly type: AdUnitType;
  readonly adUnitId: string;
  protected readonly sdk: AdSdk;
  readonly #events: AdEventHub;
  #creative: AdCreative | null = null;
  #loading: Promise<void> | null = null;
  /** Grows when what was asked for isn't wanted any more. */
  #attempt = 0;

  constructor(adUnitId: string, sdk: AdSdk, events: AdEventHub) {
    this.adUnitId = adUnitId;
    this.sdk = sdk;
    this.#events = events;
  }

  get isLoaded(): boolean {
    return this.#creative !== null;
  }

  /** Ends when the ad is ready, or there is none. */
  async load(): Promise<void> {
    if (this.isLoaded) return;
    this.#loading ??= this.#fetch(++this.#attempt);
    await this.#loading;
  }

  /** Drops the ad that is ready, or on its way. */
  dispose(): void {
    this.#creative = null;
    this.#loading = null;
    this.#attempt++;
  }

  async #fetch(attempt: number): Promise<void> {
    try {
      const creative = await this.sdk.load(this.adUnitId);
      if (attempt !== this.#attempt) return;
      this.#creative = creative;
      this.#loading = null;
      this.emit("adLoaded", { data: creative });
    } catch (error) {
      if (attempt !== this.#attempt) return;
      this.#loading = null;
      this.emit("adFailedToLoad", { error: this.loadFailure(refusalOf(error)) });
    }
  }

  protected abstract loadFailure(refusal: SdkRefusal): string;

  protected get creative(): AdCreative | null {
    return this.#creative;
  }

  protected emit(type: AdEvent["type"], about: Pick<AdEvent, "data" | "error"> = {}): void {
    this.#events.emit({ type, adNetwork: this.network, adUnitType: this.type, ...about });
  }
}

/** An ad that covers the application until it is closed. */
export abstract class FullScreenAdUnit extends AdUnit {
  /** Does nothing when no ad is ready. */
  show(): void {
    const { creative } = this;
    if (!creative) return;
    this.dispose();
    this.sdk.present(creative, {
      onShown: () => this.emit("adShowed"),
      onFailed: (refusal) => this.emit("adFailedToShow", { error: this.showFailure(refusal) }),
      onClosed: () => {
        if (this.type === "rewarded") this.emit("earnedReward", { data: { rewardType: null, rewardAmount: null } });
        this.emit("adDismissed");
      },
    });
  }

  protected abstract showFailure(refusal: SdkRefusal): string;
}

/** An ad that stands among the application's own views, which draw it. */
export abstract class BannerAdUnit extends AdUnit {
  override readonly type = "banner";

  /** What the view draws; null until it is there. */
  show(): AdCreative | null {
    return this.creative;
  }
}
