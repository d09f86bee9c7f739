/*
 * Tests the settings against a real core and store on a test platform, with only the request to
 * clear the history wrapped. Each test begins with a started app, and calling `start` again plays
 * a restart: the services are built anew while the core and its stored data stay. That is how the
 * tests tell what was stored from what was only in memory.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type CoreHandlers, createCore } from "../../../host/core/core.ts";
import { createStore } from "../../../host/core/store/index.ts";
import { appCoreSignalHandlers, askCore, startNativeCore } from "../../core_bridge/index.ts";
import { platform, setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { loadEnginePreference, saveEnginePreference } from "../../player_kit/settings/engine_preference.ts";
import { find, removeAll } from "../../services/registry.ts";
import { setLogSink } from "../../shared/log.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { currentColorScheme, pick } from "../../ui_kit/index.ts";
import { restoreVideoOptions, videoOptions } from "../options/video_options.ts";
import { initializeGlobals } from "../startup/services.ts";
import { requestFavHistCounts } from "./cache_cleanup_controller.ts";
import { SettingsBinding } from "./settings_binding.ts";

let device: TestPlatform;
let closeCore: () => Promise<void>;
/**
 * Requests to clear the history that reached the core, failed ones included.
 */
let clearings: number;
/**
 * While true, the core answers a clearing with an error and leaves the store alone.
 */
let isDiskFull: boolean;

// The order matters: the core needs the store's handlers, the test platform needs the core, and
// the platform must be set before the native core starts and before platform() is asked for its
// directories. Only then can the services start.
beforeEach(async () => {
  setLogSink(null);
  clearings = 0;
  isDiskFull = false;
  const { handlers, close } = createStore();
  const core = createCore(
    {
      ...handlers,
      // Comes after the spread handlers, so it replaces the store's own handler of that name.
      GetClearHistReq(request, connection, ...rest) {
        clearings++;
        if (!isDiskFull) return handlers.GetClearHistReq(request, connection, ...rest);
        // Carries the request's own id, so that the answer can be matched to the one who asked.
        connection.send("HistMutationResponse", { requestId: request.requestId, success: false, error: "disk full" });
      },
    } as CoreHandlers,
    close,
  );
  closeCore = () => core.close();
  device = await createTestPlatform({ core });
  setPlatform(device.platform);
  await startNativeCore(appCoreSignalHandlers());
  const path = platform().directories.support;
  await askCore("GetResourcesReq", { path, deviceParameter: 35, fixedParameter: 70 }, "GetResourcesResp");
  await start();
});

afterEach(async () => {
  // Lets pending writes reach the core before it is closed. The registry is emptied only
  // afterwards, since the box is found through it.
  await find("persistentBox").flush();
  removeAll();
  await closeCore();
  await device.close();
  setPlatform(null);
});

/**
 * Clears the registry first, so that no controller or service of the earlier run, with its values
 * in memory, is found again.
 */
async function start(): Promise<void> {
  removeAll();
  await initializeGlobals(false);
  SettingsBinding.register();
}

/** The options in force, by their keys. */
function optionsInForce() {
  const state = find("appStateController");
  // Goes through each option's own `signal` function, so an option added to videoOptions shows up
  // here by itself and must then be added to `standard` too.
  return Object.fromEntries(
    Object.entries(videoOptions).map(([key, option]) => [key, (option.signal(state) as { value: unknown }).value]),
  );
}

/**
 * The values expected when nothing is stored. The first test also uses its keys as the list of
 * entries to spoil.
 */
const standard = {
  seekOpt: true,
  choiceOpt: false,
  fullscreenOnPlay: true,
  defaultVideoScale: "fit",
  defaultVolumeBoost: 1,
  backgroundAudio: false,
  mediaDownloadsEnabled: false,
  castTrackSelectionOpt: true,
  qualityFirst2: "auto",
};

test("stored options come back; what doesn't belong there gives that option's standard, and never stops the start", async () => {
  const box = find("persistentBox");
  expect(optionsInForce()).toEqual(standard);
  // The boost of 2.004 is deliberately a little off: it must come back as the offered 2, while the
  // other three come back exactly as stored.
  const stored = { seekOpt: false, defaultVideoScale: "cover", defaultVolumeBoost: 2.004, qualityFirst2: "high" };
  for (const [key, value] of Object.entries(stored)) await box.set(key, value);
  await start();
  expect(optionsInForce()).toEqual({ ...standard, ...stored, defaultVolumeBoost: 2 });

  // Spoils every option. 2.5 has the wrong type for the switches and the quality, and as a boost
  // it must give 1, unlike 2.004 above; "COVER" differs from a valid scale only in its case.
  for (const key of Object.keys(standard)) await box.set(key, key === "defaultVideoScale" ? "COVER" : 2.5);
  // Other stored settings read at the start get an unusable value as well, to show that they can't
  // stop it either.
  for (const key of ["brightness", "orderAscSesEpi", "appThemeChoice", "isDarkThemeMode"]) await box.set(key, "?");
  await start();
  expect(optionsInForce()).toEqual(standard);
  expect(find("appStateController").brightness).toBe(0.7);
});

test("restoring puts back the video options alone, for later starts too", async () => {
  const box = find("persistentBox");
  // Changes options away from their standard, plus a look that must survive the restoring.
  for (const key of ["choiceOpt", "backgroundAudio", "mediaDownloadsEnabled"]) await box.set(key, true);
  await box.set("defaultVolumeBoost", 3);
  await box.set("appThemeChoice", "brand:ocean");
  await saveEnginePreference("media3");
  await start();
  await restoreVideoOptions();
  expect(optionsInForce()).toEqual(standard);
  // The first check could pass on values in memory alone; after this restart they have to come
  // from the store.
  await start();
  expect(optionsInForce()).toEqual(standard);
  // The engine is kept apart from videoOptions, so optionsInForce doesn't cover it.
  expect(await loadEnginePreference()).toBe("auto");
  expect(find("themeService").preset.value?.id).toBe("ocean");
});

test("a list is cleared once, and its question stays open when that fails", async () => {
  const box = find("persistentBox");
  await box.addHistory(
    ItemBox.make({ id: "a", title: "Añoranza", type: "movie", updatedAt: 1, idProvPairsSlug: "{}" }),
  );
  // Progress at 61 seconds serves as the witness: it is there while the history is, and gone after
  // a clearing that worked.
  await box.saveProgress("a", 61, 0.5);
  const controller = find("cacheCleanupController");
  const close = vi.fn();
  requestFavHistCounts();
  // The counts arrive later through a signal, so the test polls instead of reading once.
  await expect.poll(() => controller.counts.hist.value).toBe(1);

  isDiskFull = true;
  await controller.runClearList("hist", close);
  // One request went out, the question was not closed, and the progress is still at 61 seconds.
  expect([clearings, close.mock.calls.length, (await box.readProgress("a"))?.seconds]).toEqual([1, 0, 61]);

  isDiskFull = false;
  // Two calls at once, like a double tap. The total goes from 1 to 2, so the pair sent a single
  // request, and `close` ran once.
  await Promise.all([controller.runClearList("hist", close), controller.runClearList("hist", close)]);
  expect([clearings, close.mock.calls.length, await box.readProgress("a")]).toEqual([2, 1, null]);
  await expect.poll(() => controller.counts.hist.value).toBe(0);
});

test("look and language change at once and stay", async () => {
  const controller = find("themeSettingsController");
  const ocean = controller.displays.findIndex(({ name }) => name === "Ocean");
  const indigo = controller.displays.findIndex(({ name }) => name === "Indigo");
  const titles = find("appStateController").titleItemCache;
  const { locale } = find("themeService");
  // Brings the language to a known value, whatever it was before. The title is put into the cache
  // afterwards, so the next calls show what happens to it.
  controller.changeLanguage("en");
  titles.set(1, null);
  // Choosing the language in force must change nothing: the cache keeps its one title. The switch
  // to "es" below then empties it.
  controller.changeLanguage(locale.value);
  expect([pick("es", "en"), titles.size]).toEqual(["en", 1]);
  controller.changeLanguage("es");
  expect([pick("es", "en"), titles.size]).toEqual(["es", 0]);

  await controller.selectThemeChoice(ocean);
  await controller.selectThemeChoice(indigo);
  expect([ocean, indigo].map((position) => controller.isThemeChoiceSelected(position))).toEqual([false, true]);
  await controller.selectThemeChoice(ocean);
  // Gives the brightness alone. The light primary expected below shows that Ocean, chosen just
  // before, is still in force.
  await controller.applyTheme({ isDark: false });
  expect(currentColorScheme.value).toMatchObject({ brightness: "light", primary: "#1D5FD6" });

  await start();
  expect(find("themeSettingsController").isThemeChoiceSelected(ocean)).toBe(true);
  expect([pick("es", "en"), find("themeService").isDark.value]).toEqual(["es", false]);
});
