/*
 * Tests the settings screen's state without drawing it: how typed texts become stored numbers,
 * when changes reach the shared settings, and what clearing the storage deletes. The first tests
 * call the conversions directly. The others open a PlayerSettings on a test platform and put small
 * services into the registry that answer, fail or note their calls. The shared settings outlive a
 * test, so they are reset before the next one.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { PlatformError, setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { put, removeAll } from "../../../services/registry.ts";
import { setLogSink } from "../../../shared/log.ts";
import { defaultGlobalConfiguration } from "../global_configuration.ts";
import { globalSettings, resetGlobalConfiguration, saveGlobalConfiguration } from "../global_settings.ts";
import { registerController, unregisterController } from "../storage/open_players.ts";
import { PlayerSettings } from "./player_settings.ts";
import { settingsTexts, withSettingsTexts } from "./settings_texts.ts";

const mebibyte = 1_048_576;
const usual = defaultGlobalConfiguration;

test.each<[string, Parameters<PlayerSettings["type"]>, object]>([
  ["a decimal comma", ["torrent", { minFreeSpace: "2,5" }], { minFreeSpace: 3 * mebibyte }],
  ["what is no number", ["torrent", { minFreeSpace: "1.024,5" }], { minFreeSpace: 1024 * mebibyte }],
  [
    "nothing",
    ["torrent", { maxCache: "0", initialBuffer: "0", engineSwitchBuffer: "0" }],
    { maxCache: mebibyte, initialBuffer: 1, engineSwitchBuffer: 0, lookAhead: mebibyte },
  ],
  [
    "far too much",
    ["torrent", { maxCache: "4096", maxTotalCache: "1" }],
    { maxCache: 2 ** 31 - 1, maxTotalCache: 2 ** 31 - 1 },
  ],
  ["less than no time", ["torrent", { sessionRetention: "-5" }], { sessionRetention: 0 }],
  ["more than a day", ["torrent", { sessionRetention: "3000" }], { sessionRetention: 1440 * 60_000 }],
  ["an empty time", ["torrent", { sessionRetention: " " }], { sessionRetention: 120_000 }],
])("what is stored for %s", (_, [part, texts], expected) => {
  const typed = settingsTexts(usual);
  // Merges by hand what was typed into the part, so no platform is needed here.
  const stored = withSettingsTexts(usual, { ...typed, [part]: { ...typed[part], ...texts } });
  expect(stored[part]).toMatchObject(expected);
});

test("sizes are shown and stored as whole MiB, buffers as whole seconds", () => {
  const odd = {
    ...usual,
    torrent: { ...usual.torrent, maxCache: 1.5 * mebibyte, initialBuffer: 1 },
    networkBuffering: { ...usual.networkBuffering, minBufferMs: 2500, maxBufferBytes: 1 },
  };
  const texts = settingsTexts(odd);
  // 1.5 MiB is shown as 1 and a single byte as 0.
  expect([texts.torrent.maxCache, texts.torrent.initialBuffer]).toEqual(["1", "0"]);
  // Storing the shown texts unchanged can therefore alter a value: 1.5 MiB becomes 1 MiB, and 2500
  // ms become 3000.
  expect(withSettingsTexts(odd, texts)).toMatchObject({
    torrent: { maxCache: mebibyte },
    networkBuffering: { minBufferMs: 3000, bufferForPlaybackAfterRebufferMs: 3000, maxBufferBytes: 128 * mebibyte },
  });
});

let tested: TestPlatform;
beforeEach(async () => {
  setLogSink(null);
  tested = await createTestPlatform();
  setPlatform(tested.platform);
  // Needs the platform set above, because it also removes the stored text.
  await resetGlobalConfiguration();
});
afterEach(async () => {
  removeAll();
  await tested.close();
});

const opened = async () => {
  const settings = new PlayerSettings();
  await settings.load();
  return settings;
};

test("nothing is stored before it is saved, but defaults are restored at once", async () => {
  const settings = await opened();
  settings.change({ downloadCompleteTorrents: true });
  settings.type("torrent", { maxCache: "300" });
  // Neither the changed flag nor the typed text has reached the shared settings yet.
  expect(globalSettings.configuration.value).toEqual(usual);
  await settings.save();
  expect(settings.storage.folder.value).toMatch(/downloads_Lumora$/);
  // The folder that is shown is the public one, but saving must not turn it into a chosen one:
  // null stays.
  expect(globalSettings.configuration.value).toMatchObject({
    downloadCompleteTorrents: true,
    downloadDirectory: null,
    torrent: { maxCache: 300 * mebibyte },
  });
  await settings.restoreDefaults();
  // Restoring takes effect without a save, and 250 is the usual maxCache in MiB.
  expect(globalSettings.configuration.value).toEqual(usual);
  expect([settings.configuration.value, settings.texts.value.torrent.maxCache]).toEqual([usual, "250"]);
});

test("the configured folder stays, whatever else can't be found out", async () => {
  await saveGlobalConfiguration({ ...usual, downloadDirectory: "content://lumora/gone" });
  // With both calls failing, loading still has to finish and show the configured folder. The sizes
  // then are null or 0.
  put("torrentStorage", {
    pruneTorrentCacheToLimit: () => Promise.reject(new Error("busy")),
    torrentCacheSize: () => Promise.reject(new Error("busy")),
  } as never);
  const settings = await opened();
  const { folder, freeBytes, cacheBytes, downloadsBytes } = settings.storage;
  expect([settings.isLoading.value, folder.value]).toEqual([false, "content://lumora/gone"]);
  expect([freeBytes.value, cacheBytes.value, downloadsBytes.value]).toEqual([null, 0, null]);
  await settings.save();
  expect(globalSettings.configuration.value.downloadDirectory).toBe("content://lumora/gone");
});

test("clearing deletes what the players made, and nothing of the user's", async () => {
  const { files, directories } = tested.platform;
  // Opened before the files below exist, which is why the sizes are refreshed later.
  const { storage } = await opened();
  const folder = storage.folder.value!;
  const running = "media_Film_12345678";
  // The first three resemble the players' folders but lack their full form, such as the 40
  // characters after "btih_". The last has that form but belongs to a running download.
  const kept = ["media_old/a", "source_code/a", "btih_a", `${running}/a`].map((name) => `${folder}/${name}`);
  const gone = [
    `${folder}/torrent_Film_0123456789ab/a/b`,
    `${folder}/btih_${"a".repeat(40)}/a`,
    `${directories.cache}/player_media_cache/a`,
  ];
  for (const path of [...kept, ...gone]) {
    await files.createFolder(path.slice(0, path.lastIndexOf("/")));
    await files.write(path, "x".repeat(1000));
  }
  const steps: string[] = [];
  // Makes a service method that notes its step and then gives the answer.
  const note = (step: string, answer?: unknown) => async () => {
    steps.push(step);
    return answer;
  };
  put("torrentStorage", {
    torrentCacheSize: async () => 500,
    clearTorrentTasks: note("tasks"),
    clearTorrentCache: note("cache", 500),
  } as never);
  put("webDownloadStorage", { foldersInUse: () => [running], forgetRemovedDownloads: note("list") } as never);
  const player = { pause: note("pause") as () => Promise<void> };
  registerController({}, player);
  await storage.refresh();
  // The cache is the 1000 bytes of its file and the 500 that the torrent storage reports. The
  // downloads are three files of 1000: the two to be deleted and the one in use.
  expect([storage.cacheBytes.value, storage.downloadsBytes.value]).toEqual([1500, 3000]);
  // Counts what was freed: three files of 1000 bytes and the 500 from the torrent cache. The file
  // in use isn't among them.
  expect(await storage.clear()).toBe(3500);
  unregisterController(player);
  // The order matters: players pause before the torrent tasks and their cache go, and the list of
  // downloads is brought up to date last.
  expect(steps).toEqual(["pause", "tasks", "cache", "list"]);
  expect(await Promise.all(gone.map((path) => files.status(path)))).toEqual(gone.map(() => null));
  for (const path of kept) expect(await files.status(path), path).not.toBeNull();
});

test("a torrent session that doesn't end keeps all that comes after it", async () => {
  const { files, directories } = tested.platform;
  const path = `${directories.cache}/player_media_cache/a`;
  // Cuts off "/a", which leaves the folder.
  await files.createFolder(path.slice(0, -2));
  await files.write(path, "x");
  put("torrentStorage", {
    torrentCacheSize: async () => 0,
    clearTorrentTasks: async () => {},
    clearTorrentCache: () => Promise.reject(new PlatformError("busy", "It did not stop")),
  } as never);
  const { storage } = await opened();
  await expect(storage.clear()).rejects.toThrow("It did not stop");
  // The file in the players' cache is still there, so the failure stopped the clearing before that
  // step. The flag is down again, too.
  expect([storage.isClearing.value, await files.status(path)]).toEqual([false, expect.anything()]);
});
