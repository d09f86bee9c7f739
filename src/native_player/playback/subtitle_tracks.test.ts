/*
 * Runs SubtitleTracks on a test platform, with a playback whose methods do nothing, and looks at
 * what ends up selected. Opening a film goes through begin, which calls reset and then selectFirst
 * as the class needs; opening it a second time shows what was remembered from the first. The
 * platform is set once for all the tests, so what one of them remembers can outlast it.
 */
import { signal } from "@preact/signals";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { SubtitleChoice } from "../../browser_platform/media_engine/medium.ts";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { SubtitleTranslationCache } from "../../player_kit/subtitles/translation/translation_cache.ts";
import { put, removeAll } from "../../services/registry.ts";
import { setLogSink } from "../../shared/log.ts";
import type { NativeSubtitleEntry, RememberedSource } from "../../shared/native_player.ts";
import { SubtitleTracks } from "./subtitle_tracks.ts";

let tested: TestPlatform;
beforeAll(async () => {
  setLogSink(null);
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(async () => {
  removeAll();
  await tested.close();
});

/**
 * Three of the five share a language, so the language alone can't tell which one was chosen.
 */
const names = [
  ["Spanish forced", "spa"],
  ["Castellano", "spa"],
  ["Latino", "spa"],
  ["English", "eng"],
  ["English SDH", "eng"],
] as const;
/**
 * The index is the place in the list, and only the first, at 0, is forced.
 */
const inside = names.map(([label, language], index) => ({ index, label, language, forced: index === 0 }));

/** A film as the player has it when it begins. */
async function begin(
  url: string,
  more: Partial<RememberedSource> = {},
  found: readonly unknown[] = inside,
  ...subtitles: NativeSubtitleEntry[]
) {
  const embeddedSubtitles = signal(found as SubtitleChoice[]);
  const tracks = new SubtitleTracks({ embeddedSubtitles, showSubtitles() {}, setSubtitleDelay() {} });
  const memory: RememberedSource = {
    ...{ type: "network", url, liveStream: false, memoryKey: null, titleKey: null, rememberAudio: false },
    ...more,
  };
  tracks.reset({ subtitles, headers: {}, embeddedSubtitles: true, memory });
  await tracks.selectFirst();
  return tracks;
}
/**
 * Cuts the name at its first " - ", so that only the label is compared.
 */
const shown = ({ selected }: SubtitleTracks) => selected.value?.source.name?.split(" - ")[0];

test("each subtitle comes back when its film is opened again, and in the next episode, and so does none", async () => {
  const titleKey = "tv:1";
  for (const [place, [name]] of names.entries()) {
    const first = await begin("episode 1", { titleKey });
    // No entries from outside were given, so the tracks stand in the same order as the names.
    await first.select(first.tracks[place]!);
    // Place 0 leads to episode 2 and place 4 to episode 6: a new address each time, so that only
    // the titleKey can bring the choice back.
    for (const next of ["episode 1", `episode ${place + 2}`]) {
      // Remembering isn't awaited by select, so the film is opened again until the choice is
      // found.
      await vi.waitFor(async () => expect(shown(await begin(next, { titleKey }))).toBe(name));
    }
  }
  // Marked as default, so it would show by itself if the choice of none were forgotten. The film
  // without a titleKey below proves that it does.
  const entry = { uri: "https://a.b/x.vtt", language: "es", label: "Español", mimeType: null, selectedByDefault: true };
  await (await begin("episode 1", { titleKey })).select(null);
  for (const next of ["episode 1", "episode 20"]) {
    await vi.waitFor(async () => expect(shown(await begin(next, { titleKey }, inside, entry))).toBeUndefined());
  }
  expect(shown(await begin("another film", {}, inside, entry))).toBe("Español");
});

test("a subtitle named like another video comes back only for the film that it was chosen for", async () => {
  const titleKey = "tv:2";
  const entry = { uri: "file:///cache/1.srt", label: "Show.S01E01.srt", language: "es", mimeType: null };
  const other = { ...entry, selectedByDefault: false, isOfOtherVideo: true };
  // With no tracks inside, the entry from outside is the first and only one.
  const film = await begin("special", { titleKey }, [], other);
  await film.select(film.tracks[0]!);
  await vi.waitFor(async () => expect(shown(await begin("special", { titleKey }, [], other))).toBe(entry.label));
  expect(shown(await begin("episode 1", { titleKey }, [], other))).toBeUndefined();
});

test("each subtitle that arrives is one more to choose from, until the viewer chooses", async () => {
  const arriving = (episode: number, more: Partial<NativeSubtitleEntry> = {}): NativeSubtitleEntry => ({
    ...{ uri: `file:///cache/${episode}/1_es.srt`, label: `Show.S01E0${episode}.es.srt`, language: "es" },
    ...{ mimeType: null, selectedByDefault: false, ...more },
  });
  const shownFile = ({ selected }: SubtitleTracks) => selected.value?.source.urls?.[0];
  const own = arriving(2, { selectedByDefault: true });
  const film = await begin("arriving", {}, [], arriving(1, { isOfOtherVideo: true }));
  expect(film.selected.value).toBeNull();
  await film.add(arriving(3, { isOfOtherVideo: true }));
  expect(film.selected.value).toBeNull();
  await film.add(own);
  expect(shownFile(film)).toBe(own.uri);
  await film.select(null);
  await film.add(arriving(4));
  // Episodes 1, 3, 2 and 4 differ in address, so none took the place of another. The last came
  // after the viewer had chosen none, and changed nothing but the list.
  expect([film.selected.value, film.tracks.length]).toEqual([null, 4]);
});

test("a translation that was added comes back with its text", async () => {
  put("activeTranslationCache", new SubtitleTranslationCache(`${tested.platform.directories.support}/translations`));
  const content = "00:01.0 --> 00:02.0\nHi";
  // No select is needed: add chooses and remembers an entry that brings its content. The second
  // opening is given no entry at all, so both the track and its text must come from what was
  // remembered.
  await (await begin("opened")).add({ label: "English (translated)", language: "en", content });
  const again = await begin("opened");
  expect([shown(again), await again.text()]).toEqual(["English (translated)", content]);
});
