/*
 * Tests how AdsManager decides when an ad shows, and how ad settings are read. Each test gets a
 * fresh test platform and navigator, because the manager finds both through shared registries. The
 * mediator's methods are replaced by spies, so no ad network is needed, and pages, overlays and
 * held frames are then checked on the real objects. The last tests call the settings functions
 * directly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Navigator } from "../navigation/navigator.ts";
import { platform, setPlatform } from "../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../platform/testing/index.ts";
import { put, removeAll } from "../services/registry.ts";
import { setLogSink } from "../shared/log.ts";
import { overlays, showDialog } from "../ui_kit/index.ts";
import { AdsManager } from "./ads_manager.ts";
import { readAdsSettings } from "./configuration/ads_settings.ts";
import { selectDeviceAdsConfig } from "./configuration/device_ads_config.ts";
import { applyLaunchHold, readLaunchHold } from "./placements/launch_hold.ts";

/**
 * readAdsSettings refuses a configuration without fbTestMode, so these are merged into the
 * configurations under test.
 */
const required = { fbTestMode: false, enableLogger: false };
const networks = { appLovinAdIds: { appId: "app", interstitialId: "full" } };

let device: TestPlatform;
let navigator: Navigator;
beforeEach(async () => {
  setLogSink(null);
  device = await createTestPlatform({});
  setPlatform(device.platform);
  navigator = put("navigator", new Navigator(device.platform.history));
  void navigator.toNamed("/mainlayout");
});
afterEach(async () => {
  // Some tests switch to fake timers and leave them on; real ones return before the platform is
  // closed.
  vi.useRealTimers();
  removeAll();
  await device.close();
  setPlatform(null);
});

/** With an ad that is always ready, and never says anything more. */
async function managerWith(config: Record<string, unknown>) {
  const manager = new AdsManager({ isTv: false, isPlaying: () => false });
  // The spies must be in place before configureAds, which starts the launch ad at its end without
  // waiting for it. The spy on runLaunchInterstitial catches that promise, so a test can await it.
  const show = vi.spyOn(manager.mediator, "showInterstitial").mockReturnValue(true);
  const launch = vi.spyOn(manager, "runLaunchInterstitial");
  vi.spyOn(manager.mediator, "hasLoadedInterstitial", "get").mockReturnValue(true);
  await manager.configureAds({ networks, config: { ...required, ...config } });
  return { manager, show, launched: launch.mock.results[0]?.value };
}

test("without a configuration every page opens at once, under no dialog, and nothing shows", async () => {
  const manager = new AdsManager({ isTv: false, isPlaying: () => false });
  await manager.configureAds(null);
  // The dialog is opened beforehand to show that navigation closes it even when no ads are
  // configured.
  showDialog({ title: () => "Exit?" });
  await manager.navigateWithInterstitial({ route: "/details/1", screen: "details", arguments: null, kind: "toNamed" });
  expect(navigator.currentRoute.value).toBe("/details/1");
  expect(overlays.isAnyOpen.value).toBe(false);
  expect([manager.showPlacement("details"), manager.isBannerEnabled("details")]).toEqual([false, false]);
});

test("an ad shows at every third request, unless one showed a moment ago; it never keeps a page from opening", async () => {
  const { manager, show } = await managerWith({ everyScreenIntertitialAd: { details: 3 } });
  vi.useFakeTimers();
  const seen = [];
  for (let request = 1; request <= 7; request++) {
    void manager.navigateWithInterstitial({
      route: `/details/${request}`,
      screen: "details",
      arguments: null,
      kind: "toNamed",
    });
    // The mocked ad sends no event, so the page opens only when the manager's wait of 3000 ms runs
    // out. The long pause after the fourth request lets the cooldown pass.
    await vi.advanceTimersByTimeAsync(request === 4 ? 200_000 : 3000);
    seen.push(show.mock.calls.length);
    expect(navigator.currentRoute.value).toBe(`/details/${request}`);
  }
  // Requests 1, 4 and 7 are due. The fourth comes 9 seconds after the first ad and is held back;
  // the fifth shows nothing although the pause is over, so the fourth was still counted.
  expect(seen).toEqual([1, 1, 1, 1, 1, 1, 2]);
});

test("a title opens behind the ad, which stays until the viewer closes it", async () => {
  const { manager, show } = await managerWith({ everyScreenIntertitialAd: { details: 1 } });
  // The ad is a dialog opened at the moment of showing, after the manager has closed the others.
  // Closing them later would take the ad away too.
  show.mockImplementation(() => {
    showDialog({ title: () => "Ad" });
    return true;
  });
  showDialog({ title: () => "Exit?" });
  vi.useFakeTimers();
  void manager.navigateWithInterstitial({ route: "/details/1", screen: "details", arguments: null, kind: "toNamed" });
  await vi.advanceTimersByTimeAsync(3000);
  expect(navigator.currentRoute.value).toBe("/details/1");
  // Overlays that are still closing remain in the list, so they are left out; the one that stays
  // is the ad.
  expect(overlays.shown.value.filter(({ isClosing }) => !isClosing.value)).toHaveLength(1);
  overlays.closeAll();
});

test("the very first start shows and holds nothing; later ones hold the first frame until the ad shows", async () => {
  const launch = { onLaunch: true, launchWaitSeconds: 5, launchHoldSeconds: 20 };
  const first = await managerWith(launch);
  await first.launched;
  expect(first.show).not.toHaveBeenCalled();
  // The stored hold is 5, equal to launchWaitSeconds, and not the 20 asked for. It is polled
  // because nothing here awaits the writing.
  await expect.poll(() => platform().preferences.getInt("ads.launch_hold_seconds")).toBe(5);

  // Plays the next start on the same device: the stored hold is applied before a new manager
  // exists, and that manager's ad must release the frame.
  applyLaunchHold(await readLaunchHold());
  expect(device.browser.window.heldFrames).toBe(1);
  const second = await managerWith(launch);
  await expect.poll(() => second.show.mock.calls.length).toBe(1);
  await expect.poll(() => device.browser.window.heldFrames).toBe(0);
});

// Unusable values fall back to defaults, and 7.9 seconds are cut to 7. Zero is refused as a load
// timeout but valid as a cooldown. Unknown networks are dropped from the list.
test.each([
  [{ interstitialLoadTimeoutSeconds: 0 }, { loadTimeoutMs: 12_000 }],
  [{ interstitialLoadTimeoutSeconds: "12" }, { loadTimeoutMs: 12_000 }],
  [{ interstitialLoadTimeoutSeconds: 7.9 }, { loadTimeoutMs: 7000 }],
  [{ interstitialCooldownSeconds: 0 }, { cooldownMs: 0 }],
  [{ interstitialCooldownSeconds: -1 }, { cooldownMs: 180_000 }],
  [{ priorityBanner: ["appLovin", "nobody", 3] }, { priorityBanner: ["appLovin"] }],
  [{ bannerPlacements: { details: 1, home: "yes" } }, { bannerPlacements: new Set(["details"]) }],
])("%j is read as %j", (config, settings) => {
  expect(readAdsSettings({ ...required, ...config })).toMatchObject(settings);
});

test("a configuration that can't be meant is refused, and a TV has only what is meant for it", () => {
  expect(() => readAdsSettings({ enableLogger: false })).toThrow("fbTestMode");
  expect(() => readAdsSettings({ ...required, everyScreenIntertitialAd: { details: "3" } })).toThrow("details");
  // Without a "tv" part a television gets null, which configureAds treats as no ads.
  expect(selectDeviceAdsConfig({ onLaunch: true }, true)).toBeNull();
  const tv = { everyScreenIntertitialAd: { details: 2, betweenEpisodes: 1 } };
  const config = selectDeviceAdsConfig({ onLaunch: true, bannerPlacements: { details: true }, tv }, true);
  // toMatchObject compares only the keys listed, so what becomes of betweenEpisodes isn't settled
  // here.
  expect(config).toMatchObject({ onLaunch: false, everyScreenIntertitialAd: { details: 2 }, bannerPlacements: {} });
});
