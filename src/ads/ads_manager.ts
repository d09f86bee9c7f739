import { find } from "../services/registry.ts";
import type { ItemBox } from "../shared/messages/index.ts";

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

/** No ad network is built in yet: every place is without ads, and navigation never waits for one. */
export class AdsManager {
  /** Whoever leaves a player sooner sees no ad for it. */
  readonly backAdMinWatchSeconds = 30;

  async navigateWithInterstitial(request: RouteRequest): Promise<void> {
    const navigator = find("navigator");
    if (request.route === "/back") navigator.back();
    else void navigator.toNamed(request.route, request.arguments);
  }

  isBannerEnabled(_placement: string): boolean {
    return false;
  }

  /** Answers whether an ad was shown. */
  async showPlacementAndWait(_placement: string): Promise<boolean> {
    return false;
  }

  showPlacement(_placement: string): void {}

  /** Takes the engine's ads configuration; null turns ads off. */
  async configureAds(_configuration: unknown): Promise<void> {}
}

/** Holds back the first frame for an ad at launch; there is none yet. */
export async function applyLaunchHold(): Promise<void> {}
