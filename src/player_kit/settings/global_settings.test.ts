/*
 * Checks the shared settings against a test platform: how they are stored, read back, defaulted
 * for TVs and merged with a torrent's options. The last tests cover the folder for downloads, from
 * its name to the error when it is missing. Most settings tests create their own
 * TarvixGlobalSettings, while resolving a folder goes through the shared instance.
 */
import { rm } from "node:fs/promises";
import { dirname } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { defaultTorrentOptions } from "../sources/torrent_options.ts";
import { downloadFolderName, isSafStoragePath, resolveDownloadDirectory } from "./download_directory.ts";
import { defaultGlobalConfiguration, mergedTorrentConfiguration } from "./global_configuration.ts";
import { TarvixGlobalSettings } from "./global_settings.ts";

const key = "tarvix.global_configuration.v1";
let tested: TestPlatform;
beforeEach(async () => {
  setLogSink(null);
  tested = await createTestPlatform();
  // Has to come before a test touches the settings, since they ask for the platform at the time of
  // the call.
  setPlatform(tested.platform);
});
afterEach(() => tested.close());

test("what is saved comes back at the next start", async () => {
  const configuration = {
    ...defaultGlobalConfiguration,
    downloadCompleteTorrents: true,
    downloadDirectory: "content://lumora/films",
    torrent: {
      ...defaultTorrentOptions,
      buffering: defaultGlobalConfiguration.networkBuffering,
      sessionRetention: 5000,
    },
    torrentDownloads: { ...defaultGlobalConfiguration.torrentDownloads, maxConcurrentDownloads: 5, enabled: false },
  };
  await new TarvixGlobalSettings().save(configuration);
  // Looks at the raw text, because a round trip alone wouldn't show under which names the times
  // are stored.
  expect(JSON.parse((await tested.platform.preferences.getString(key))!).torrent).toMatchObject({
    sessionRetentionMs: 5000,
    engineSwitchTimeoutMs: 15_000,
  });
  // A second instance shares nothing with the first but the preferences, as after a restart.
  const next = new TarvixGlobalSettings();
  expect(await next.load()).toEqual(configuration);
  expect(next.restoredFromStorage).toBe(true);
});

// In the first two rows `{}` matches any configuration, so they show that loading doesn't fail and
// that nothing counts as restored. In the others, a plain path isn't taken as a chosen folder, a
// single concurrent download becomes 3, and 7.9 is cut to 7.
test.each([
  ["", {}, false],
  ["{no json", {}, false],
  [
    '{"downloadDirectory":"/home/old/Downloads/downloads_Lumora","downloadCompleteTorrents":true}',
    { downloadDirectory: null, downloadCompleteTorrents: true },
    true,
  ],
  [
    '{"torrentDownloads":{"maxConcurrentDownloads":1,"lookAhead":7.9}}',
    { torrentDownloads: { maxConcurrentDownloads: 3, lookAhead: 7 } },
    true,
  ],
])("stored settings are read leniently: %s", async (text, expected, isRestored) => {
  await tested.platform.preferences.setString(key, text);
  const settings = new TarvixGlobalSettings();
  expect(await settings.load()).toMatchObject(expected);
  expect(settings.restoredFromStorage).toBe(isRestored);
});

test("the sizes for TVs hold until the user chooses others", async () => {
  const settings = new TarvixGlobalSettings();
  settings.applyAppTorrentDefaults();
  const maxCache = () => settings.configuration.value.torrent.maxCache;
  // 192 MiB, the TV's size; the usual one below is 250 MiB.
  expect(maxCache()).toBe(201_326_592);
  await settings.save(defaultGlobalConfiguration);
  // Applied again after a save, the TV's sizes must not replace what was saved.
  settings.applyAppTorrentDefaults();
  expect(maxCache()).toBe(262_144_000);
  // The reset drops the saved values but remembers that this is a TV.
  await settings.reset();
  expect(maxCache()).toBe(201_326_592);
  expect(await tested.platform.preferences.getString(key)).toBeNull();
});

test("a torrent's options join those of all torrents", () => {
  // maxCache 1 has to lose against the settings, while the index and the subfolder have to
  // survive.
  const source = { ...defaultTorrentOptions, fileIndex: 4, maxCache: 1, downloadSubfolder: "a" };
  const settings = { ...defaultGlobalConfiguration, downloadCompleteTorrents: true, downloadDirectory: "/d" };
  expect(mergedTorrentConfiguration(settings, source)).toEqual({
    ...defaultTorrentOptions,
    fileIndex: 4,
    downloadSubfolder: "a",
    downloadCompleteTorrents: true,
    downloadDirectory: "/d",
  });
});

test("downloads go to the public folder unless another is set, and say which one is missing", async () => {
  const directory = await resolveDownloadDirectory();
  expect(directory).toMatch(/downloads_Lumora$/);
  expect(await tested.platform.files.status(directory)).toMatchObject({ kind: "folder" });
  // Removes the folder above as well, as if the drive were unplugged.
  await rm(dirname(directory), { recursive: true });
  await expect(resolveDownloadDirectory()).rejects.toThrow(`Connect its drive, or make it anew: ${directory}`);
});

test("names and paths of download folders", () => {
  // In the first name, the spaces at the ends go, then each forbidden character and the inner
  // space become "_". The second is nothing but dots, which leaves it empty and brings in the
  // fallback. The third becomes "._." and loses its last dot.
  expect([' a<b: "c" ', "...", ". ."].map(downloadFolderName)).toEqual([
    "downloads_a_b___c_",
    "downloads_Tarvix",
    "downloads_._",
  ]);
  // The second path counts once its backslashes are turned and its case is ignored; the third is
  // excluded for its "/android/data/" part.
  expect(["content://x", "\\Storage\\1/Films", "/storage/1/Android/data/x", "/home"].map(isSafStoragePath)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
