/*
 * Gives the shared ad unit classes their AppLovin network, types and failure texts. Loading,
 * showing and the sending of events stay in the base classes, which call these methods to fill the
 * error of a failure event.
 */
import type { SdkRefusal } from "./ad_sdk.ts";
import { BannerAdUnit, FullScreenAdUnit } from "./ad_unit.ts";

const name = "AdNetwork.appLovin";

export class AppLovinInterstitialUnit extends FullScreenAdUnit {
  override readonly network = "appLovin";
  override readonly type = "interstitial";

  protected override loadFailure({ code, message }: SdkRefusal): string {
    return `${name} interstitial load failed (${code}): ${message}`;
  }

  protected override showFailure({ code, message }: SdkRefusal): string {
    return `${name} interstitial show failed (${code}): ${message}`;
  }
}

export class AppLovinRewardedUnit extends FullScreenAdUnit {
  override readonly network = "appLovin";
  override readonly type = "rewarded";

  protected override loadFailure(): string {
    // The refusal's code and message are left out, so the event doesn't tell the cause.
    return `Error occurred while loading ${name} ad`;
  }

  protected override showFailure(): string {
    return `Error occurred while showing ${name} ad`;
  }
}

/**
 * Needs no text for a failed show, because the application's view draws the banner and the SDK
 * presents nothing.
 */
export class AppLovinBannerUnit extends BannerAdUnit {
  override readonly network = "appLovin";

  protected override loadFailure({ code, message }: SdkRefusal): string {
    return `Error occurred while loading ${name} ad with ${code} and message:  ${message}`;
  }
}
