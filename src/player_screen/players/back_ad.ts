import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";

/** For a viewer who comes back from a player after a while. */
export async function showBackAd(watchedMs: number): Promise<void> {
  const ads = find("adsManager");
  const isInFront = platform().lifecycle.state === "resumed";
  if (isInFront && watchedMs >= ads.backAdMinWatchSeconds * 1000) await ads.showPlacementAndWait("backPlayervideo");
}
