/*
 * Holds an ads configuration and builds the matching answers: one app and its units, with every
 * address under the given `worldUrl`.
 */
import { backdropPath } from "./art/pictures.ts";
import { titles } from "./catalogue/titles.ts";

/** What the engine's configuration says of ads, as far as it is needed to see them all. */
export const adsConfiguration = {
  networks: {
    appLovinAdIds: { appId: "sample", interstitialId: "screen", bannerId: "banner", nativeId: "native" },
    fbAdIds: { appId: "sample", interstitialId: "nothing", bannerId: "nothing" },
  },
  config: {
    priorityInterstitial: ["facebook", "appLovin"],
    priorityBanner: ["facebook", "appLovin"],
    fbTestMode: true,
    enableLogger: true,
    onLaunch: true,
    everyScreenIntertitialAd: { details: 3, backPlayervideo: 1, betweenEpisodes: 2 },
    bannerPlacements: { details: true },
    tv: { everyScreenIntertitialAd: { backPlayervideo: 1 } },
  },
};

/** The ads themselves. */
export function adService(worldUrl: string) {
  const radio = {
    title: "Lumora Radio",
    text: "Bandas sonoras para escuchar con los ojos cerrados. · Soundtracks to listen to with your eyes closed.",
    action: "Escuchar · Listen",
    address: `${worldUrl}/pages/radio`,
    icon: `${worldUrl}/t/p/w300${backdropPath(titles[0]!)}`,
    choices: `${worldUrl}/pages/ads`,
  };
  // The keys are the ids under `appLovinAdIds` above, and `apps` below repeats its `appId`: change
  // them together. The Facebook id "nothing" has no unit here. The three units share their content
  // and differ only in `waitMs`.
  const units = {
    screen: { ...radio, waitMs: 400 },
    banner: { ...radio, waitMs: 200 },
    native: { ...radio, waitMs: 200 },
  };
  return { apps: ["sample"], units };
}
