/*
 * Supplies the ironSource interstitial and banner with their network and failure texts, and
 * inherits the rest from the base classes.
 */
import type { SdkRefusal } from "./ad_sdk.ts";
import { BannerAdUnit, FullScreenAdUnit } from "./ad_unit.ts";

const name = "AdNetwork.ironSource";
/**
 * Leaves out the refusal's code: the message "no fill" gives "Error occurred while loading
 * AdNetwork.ironSource ad: no fill".
 */
const loadFailure = ({ message }: SdkRefusal) => `Error occurred while loading ${name} ad: ${message}`;

export class LevelPlayInterstitialUnit extends FullScreenAdUnit {
  override readonly network = "ironSource";
  override readonly type = "interstitial";
  protected override loadFailure = loadFailure;

  protected override showFailure({ message }: SdkRefusal): string {
    return `Error occurred while showing ${name} ad: ${message}`;
  }
}

export class LevelPlayBannerUnit extends BannerAdUnit {
  override readonly network = "ironSource";
  protected override loadFailure = loadFailure;
}
