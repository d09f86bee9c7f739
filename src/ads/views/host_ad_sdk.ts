import { channelNames, platform } from "../../platform/index.ts";
import type { AdSdk } from "../networks/ad_sdk.ts";

/** The networks as far as they can be had here: ads that the owner of this installation configured. */
export const hostAdSdk: AdSdk = {
  initialise: (appId) => platform().channel(channelNames.ads).invoke("initialise", { appId }),
  load: (unitId) => platform().channel(channelNames.ads).invoke("load", { unitId }),
  async present(creative, listener) {
    if (creative.failsToShow) return listener.onFailed({ code: "broken", message: "The ad broke off" });
    const { showFullScreenAd } = await import("./full_screen_ad.tsx");
    const ad = showFullScreenAd(creative);
    listener.onShown();
    await ad.result;
    listener.onClosed();
  },
};
