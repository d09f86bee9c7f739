/*
 * Fits Facebook ads into the shared base classes by supplying the network, the kind of ad and the
 * wording of failures. One class serves both full-screen kinds and is told at construction which
 * one it is.
 */
import type { AdEventHub } from "./ad_events.ts";
import type { AdSdk, SdkRefusal } from "./ad_sdk.ts";
import { BannerAdUnit, FullScreenAdUnit } from "./ad_unit.ts";

const loadFailure = ({ code, message }: SdkRefusal) => `Error occurred while loading ${code} ${message} ad`;

export class FacebookFullscreenUnit extends FullScreenAdUnit {
  override readonly network = "facebook";
  override readonly type: "interstitial" | "rewarded";

  constructor(type: "interstitial" | "rewarded", adUnitId: string, sdk: AdSdk, events: AdEventHub) {
    super(adUnitId, sdk, events);
    // Set only after `super`, so the base constructor can't rely on the type.
    this.type = type;
  }

  protected override loadFailure = loadFailure;

  protected override showFailure({ code, message }: SdkRefusal): string {
    return `Error occurred while showing ${code} ${message} ad`;
  }
}

export class FacebookBannerUnit extends BannerAdUnit {
  override readonly network = "facebook";
  protected override loadFailure = loadFailure;
}
