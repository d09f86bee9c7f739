import { findOrNull } from "../services/registry.ts";
import { lazyView } from "../ui_kit/index.ts";

const FallbackBannerAd = lazyView(async () => (await import("./views/fallback_banner_ad.tsx")).FallbackBannerAd);

interface BannerAdSlotProps {
  /** The name of the place, such as "details". */
  readonly placement: string;
}

/** A place for a banner, which takes no room unless the configuration wants one here. */
export function BannerAdSlot({ placement }: BannerAdSlotProps) {
  const ads = findOrNull("adsManager");
  if (!ads?.isBannerEnabled(placement)) return null;
  const { mediator, priorityBanner, preferNativeBanners } = ads;
  return <FallbackBannerAd mediator={mediator} networks={priorityBanner} preferNative={preferNativeBanners} />;
}
