/*
 * Runs the mediator against a fake SDK under fake timers, so that waits of many minutes pass at
 * once. Each test sets how long a network takes to load, advances the clock and then looks at
 * which units were asked for, what is ready or which events came. The shared variables and the
 * timers are set afresh before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setLogSink } from "../../shared/log.ts";
import type { AdNetwork } from "../networks/ad_events.ts";
import type { AdSdk, PresentationListener } from "../networks/ad_sdk.ts";
import { AdsMediator } from "./ads_mediator.ts";

const creative = { title: "", text: "", action: "", address: "", icon: "", choices: "", failsToShow: false };

/** How long each network's interstitial takes; null: there is none. */
let waits: Partial<Record<AdNetwork, number | null>>;
/**
 * Unit ids in the order they were requested, including requests that failed.
 */
let asked: string[];
let shown: PresentationListener | null;

const sdk: AdSdk = {
  initialise: async (appId) => appId !== "unknown",
  async load(unitId) {
    asked.push(unitId);
    const wait = waits[unitId as AdNetwork] ?? null;
    if (wait === null) throw new Error("no fill");
    // Runs on the fake clock, so an ad arrives just when a test advances the time far enough.
    await new Promise((loaded) => setTimeout(loaded, wait));
    return creative;
  },
  present(_, listener) {
    shown = listener;
    listener.onShown();
  },
};

function configured(networks: readonly AdNetwork[], appId = "app"): AdsMediator {
  const mediator = new AdsMediator(sdk);
  // The network's name serves as its unit id, which lets the fake SDK look up the wait by it. The
  // blank id of unity makes the mediator leave that network out.
  const idsFor = (network: AdNetwork) => ({
    appId,
    interstitialId: network === "unity" ? " " : network,
    rewardedId: null,
    bannerId: null,
    nativeId: null,
  });
  mediator.configure({
    ids: { idsFor },
    enableLogger: false,
    priorityInterstitial: networks,
    preloadRewarded: false,
    loadTimeoutMs: 12_000,
    reloadDelayMs: 2000,
    retryBaseMs: 30_000,
    retryMaxMs: 900_000,
  });
  return mediator;
}

beforeEach(() => {
  vi.useFakeTimers();
  setLogSink(null);
  [waits, asked, shown] = [{}, [], null];
});
afterEach(() => void vi.useRealTimers());

test("the first network that has an ad gives it; after it was shown another one is made ready", async () => {
  waits = { facebook: 100, ironSource: 0 };
  const mediator = configured(["appLovin", "unity", "appLovin", "facebook", "ironSource"]);
  expect(mediator.showInterstitial()).toBe(false);
  await vi.advanceTimersByTimeAsync(100);
  // The second appLovin was merged with the first, unity was left out, and ironSource wasn't
  // needed once facebook had an ad.
  expect(asked).toEqual(["appLovin", "facebook"]);
  expect(mediator.showInterstitial()).toBe(true);
  expect(mediator.hasLoadedInterstitial).toBe(false);
  shown!.onClosed();
  // The reload delay of 2000 ms and the 100 ms that facebook takes.
  await vi.advanceTimersByTimeAsync(2100);
  expect(mediator.hasLoadedInterstitial).toBe(true);
  // It failed a moment ago and is left alone.
  expect(asked).toEqual(["appLovin", "facebook", "facebook"]);
});

test.each([
  ["without an ad", "app", 1],
  ["that doesn't know the application", "unknown", 0],
])("a network %s is asked again after 30, 60, 120 s and so on, at most 15 minutes", async (_, appId, loads) => {
  const initialise = vi.spyOn(sdk, "initialise");
  configured(["appLovin"], appId);
  // A network that refuses the application never gets as far as a load, so its initialisations are
  // counted instead.
  const attempts = () => (loads ? asked.length : initialise.mock.calls.length);
  await vi.advanceTimersByTimeAsync(0);
  // The sixth wait would be 30 * 2 ** 5 = 960 s, which the maximum cuts to 900.
  for (const [index, seconds] of [30, 60, 120, 240, 480, 900, 900].entries()) {
    // Stopping one second short proves that the next attempt doesn't come early.
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1000);
    expect(attempts()).toBe(index + 1);
    await vi.advanceTimersByTimeAsync(1000);
  }
  initialise.mockRestore();
});

test("an ad that comes too late is kept only while there is no better one", async () => {
  waits = { appLovin: 20_000, facebook: 0 };
  const mediator = configured(["appLovin", "facebook"]);
  const events: string[] = [];
  mediator.events.listen(({ type, adNetwork }) => events.push(`${adNetwork} ${type}`));
  // The wait for appLovin ends at 12 s and facebook then loads at once; 8 s later the clock is
  // past the 20 s that appLovin takes.
  await vi.advanceTimersByTimeAsync(12_010);
  expect(mediator.hasLoadedInterstitial).toBe(true);
  await vi.advanceTimersByTimeAsync(8000);
  mediator.showInterstitial();
  expect(events.at(-1)).toBe("appLovin adShowed");
});
