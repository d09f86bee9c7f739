/*
 * Tests which subtitle and which sound a film begins with, what its menus offer, and what of a
 * choice is stored for later. Each test gets a fresh platform, so stored preferences and files
 * last for one test; a test of memory chooses in one film and then opens the next, or the same one
 * again, on that platform. The engine of a test state lists the tracks that the test gives it, and
 * `told` collects the track changes that reached it. The code under test doesn't wait for its
 * storing, so tests poll until the record is there.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { loadAudioSelection } from "../../../player_kit/memory/audio_selection.ts";
import { saveLastSubtitleChoice } from "../../../player_kit/memory/last_subtitle_choice.ts";
import { subtitleSelectionKey } from "../../../player_kit/memory/memory_key.ts";
import { loadSubtitleSelection, saveSubtitleSelection } from "../../../player_kit/memory/subtitle_selection.ts";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { SubtitleTranslationCache } from "../../../player_kit/subtitles/translation/translation_cache.ts";
import { put, removeAll } from "../../../services/registry.ts";
import { setLogSink } from "../../../shared/log.ts";
import { createTestState } from "../testing/test_state.ts";
import { discoverAudioTracks, listAudioTracks, playingAudioTrack, selectAudioTrack } from "./audio_tracks.ts";
import { addSubtitleSource, selectInitialSubtitle, setSubtitlesSource } from "./subtitle_choice.ts";
import { chooseSubtitle, listSubtitles, shownSubtitle } from "./subtitle_menu.ts";
import { chooseSubtitleAgain, restoreSubtitleSelection } from "./subtitle_restore.ts";

let tested: TestPlatform;
beforeAll(() => setLogSink(null));
beforeEach(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterEach(async () => {
  // Timers come first, so that a test that faked them, even one that failed halfway, leaves none
  // of them to the clean-up or to the next test.
  vi.useRealTimers();
  removeAll();
  await tested.close();
});
afterAll(() => setPlatform(null));

/**
 * The default content holds a single cue, so a subtitle that was loaded gives one entry in
 * `subtitleCues`. Two calls with the same name give different objects of equal content.
 */
const text = (name: string, more: Partial<TarvixSubtitlesSource> = {}) =>
  createSubtitlesSource({ type: "memory", name, content: "00:01.0 --> 00:02.0\nHi", ...more });

/** The next film, with these subtitles beside it. */
function open(url: string, ...subtitles: TarvixSubtitlesSource[]) {
  // The subtitles have to be in place before the initial choice, which looks among them for one
  // selected by default and appends the "none" entry, named "Default subtitles". A film opened
  // without subtitles therefore still offers one entry.
  const film = createTestState(url);
  film.state.subtitleSources.value = subtitles;
  selectInitialSubtitle(film.state);
  const restore = () => restoreSubtitleSelection(film.state, film.source, film.state.sourceGeneration);
  return { ...film, restore, shown: () => film.state.selectedSubtitleSource.value?.name };
}

test("the subtitle of one episode comes back in the next, also when the engine finds it late", async () => {
  const second = open("S01E02", text("Español (Latino)"));
  await setSubtitlesSource(second.state, second.state.subtitleSources.value[0]!);
  await vi.waitFor(async () => expect(await loadSubtitleSelection(second.source)).not.toBeNull());

  // Three candidates for a remembered "Español (Latino)": the first is of another region and the
  // last is forced, so the middle one has to win although its name is written in another language.
  const third = open("S01E03", text("Castellano"), text("Spanish Latin American"), text("Español latino forzados"));
  await third.restore();
  expect(third.shown()).toBe("Spanish Latin American");

  const fourth = open("S01E04");
  // Only these two functions are faked. The engine lists its tracks after 1500 ms of fake time, so
  // the first looks find nothing, and the loop below moves the clock on by 250 ms until a later
  // look succeeds.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  setTimeout(() => (fourth.engine.subtitleTracks = [{ language: "eng" }, { language: "es-MX" }]), 1500);
  const restored = fourth.restore();
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(250);
    expect(fourth.shown()).toBe("Subtitle 2 - [Spanish (Mexico)]");
  });
  await restored;
  // The Mexican track is the second in the engine's list, hence index 1. Both tracks have joined
  // the film's own list, in front of "none".
  expect(fourth.told.at(-1)).toBe("subtitle 1");
  expect(fourth.state.subtitleSources.value.map(({ type }) => type)).toEqual(["file", "file", "none"]);
});

/**
 * Kept as one object because it is both offered by the film and stored as the choice: a subtitle
 * of another video isn't picked automatically, but an explicit choice of it counts.
 */
const likeAnother = text("Signs and songs", { urls: ["/Other.srt"], isOfOtherVideo: true });
const stored: [string, TarvixSubtitlesSource, string][] = [
  ["none, although one is meant to show", createSubtitlesSource({ type: "none", name: "x" }), "Default subtitles"],
  ["one by its name", text(" ENGLISH ", { urls: ["/old.srt"] }), "English"],
  ["a track inside the medium", createSubtitlesSource({ type: "file", name: "x", nativeTrackIndex: 1 }), "Signs"],
  ["one named like another video", likeAnother, "Signs and songs"],
];
// The film has a default, "Español", which each stored choice must override. " ENGLISH " finds
// "English" despite its case, spaces and different address, and the track stored as "x" is found
// by its index 1, which the engine labels "Signs".
test.each(stored)("what was chosen for a film is shown again: %s", async (_, chosen, expected) => {
  const film = open("film", text("Español", { selectedByDefault: true }), text("English"), likeAnother);
  film.engine.subtitleTracks = [{ label: "Songs" }, { label: "Signs" }];
  await saveSubtitleSelection(film.source, chosen);
  await film.restore();
  expect(film.shown()).toBe(expected);
});

test("a subtitle that lies nowhere else comes back from its copy, and is not among the preferences", async () => {
  const cache = put("activeTranslationCache", new SubtitleTranslationCache(`${tested.platform.directories.support}/t`));
  const lines = (line: string) => `00:01.0 --> 00:02.0\n${line}`;
  await cache.saveTranslatedSubtitle(lines("Hola"), "en", lines("Hello"), "Español", "title");
  // "Hello" has the very text that the cache already holds as a translation, while "Imported"
  // exists nowhere but in the subtitle itself. Both have to survive.
  for (const line of ["Hello", "Imported"]) {
    const film = open(line);
    await setSubtitlesSource(film.state, text(line, { content: lines(line) }));
    await vi.waitFor(async () => expect(await loadSubtitleSelection(film.source)).not.toBeNull());
    // Opened again with no subtitles beside it, so the name and the lines can only come from what
    // was stored.
    const again = open(line);
    await again.restore();
    expect([again.shown(), again.state.subtitleCues.value[0]?.texts[0]]).toEqual([line, line]);
  }
  const { preferences, files } = tested.platform;
  const stored = await Promise.all((await preferences.keys()).map((key) => preferences.getString(key)));
  // The arrow stands in every cue, so its absence from all stored values shows that no subtitle
  // text went into the preferences.
  expect(stored.join()).not.toContain("-->");
  // The translation is its own copy
  expect((await files.list(`${tested.platform.directories.support}/t`)).map(({ name }) => name)).toHaveLength(3);
});

test("a subtitle that an earlier version stored with its text comes back", async () => {
  const film = open("film");
  const { name, type: sourceType, content } = text("Traducido");
  // Here the text lies in the record itself, and the type is stored under `sourceType`. The film
  // offers nothing but "none", so the subtitle must be rebuilt from this record alone.
  const record = JSON.stringify({ name, sourceType, content, updatedAtMs: Date.now() });
  await tested.platform.preferences.setString(subtitleSelectionKey(film.source)!, record);
  await film.restore();
  expect(film.shown()).toBe("Traducido");
});

test("a translation that was saved in a file comes back from there, with its lines", async () => {
  const path = `${tested.platform.directories.temporary}/film.en.srt`;
  await tested.platform.files.write(path, "00:01.0 --> 00:02.0\nHi");
  // The film doesn't offer the file, so restoring has to make an entry from the stored path. The
  // count of cues shows that the file was read as well, not just named.
  const film = open("opened");
  await saveSubtitleSelection(film.source, text("English", { urls: [path] }));
  await film.restore();
  expect([film.shown(), film.state.subtitleCues.value.length]).toEqual(["English", 1]);
});

test("a subtitle that the viewer chooses meanwhile stays, even if it is the one that shows", async () => {
  await saveLastSubtitleChoice("English", "en");
  const film = open("film", text("English"));
  // Not awaited, so that the viewer's choice below falls in the middle of restoring, which would
  // otherwise end with "English".
  const restored = film.restore();
  // What is remembered stays as it was read
  await setSubtitlesSource(film.state, film.state.selectedSubtitleSource.value!, { persist: false });
  await restored;
  // The chosen entry was the selected one already, so comparing sources would show no change. Only
  // the count of choices, which rises with each call, tells restoring that it is too late.
  expect(film.shown()).toBe("Default subtitles");
});

test("a subtitle that arrives late is chosen, until the viewer chooses, and never that of another video", async () => {
  await saveLastSubtitleChoice("Show.S01E01.es.srt", "es");
  const film = open("S01E02");
  await film.restore();
  const arrives = async (name: string, more: Partial<TarvixSubtitlesSource> = {}) => {
    addSubtitleSource(film.state, text(name, more));
    await chooseSubtitleAgain(film.state);
    return film.shown();
  };
  // The name equals the remembered one exactly, yet it belongs to another video. The next one fits
  // the episode but not the language, and the third fits both.
  expect(await arrives("Show.S01E01.es.srt", { isOfOtherVideo: true })).toBe("Default subtitles");
  expect(await arrives("Show.S01E02.pt.srt")).toBe("Default subtitles");
  expect(await arrives("Show.S01E02.es.srt")).toBe("Show.S01E02.es.srt");
  // The last entry is "none", since additions go in front of it. Choosing it counts as the
  // viewer's decision, so the Spanish subtitle that arrives next is offered but not shown.
  await setSubtitlesSource(film.state, film.state.subtitleSources.value.at(-1)!);
  expect(await arrives("Show.S01E02.Spanish.srt")).toBe("Default subtitles");
});

test("the lines of a subtitle show only while it is the chosen one, and each is offered once", async () => {
  const film = open("film", text("a"));
  const [first, none] = film.state.subtitleSources.value;
  // Equal name and content without addresses make it the same subtitle, so the entry that was
  // there is answered and the list doesn't grow.
  expect(addSubtitleSource(film.state, text("a"))).toBe(first);
  addSubtitleSource(film.state, text("b"));
  expect(film.state.subtitleSources.value.map(({ name }) => name)).toEqual(["a", "b", "Default subtitles"]);
  // The initial choice was number 1, so these are 2 and 3. The lines of "a" arrive when 3 is
  // current and are dropped; without that check they would show under "none".
  await Promise.all([setSubtitlesSource(film.state, first!), setSubtitlesSource(film.state, none!)]);
  expect(film.state.subtitleCues.value).toEqual([]);
  await setSubtitlesSource(film.state, first!);
  expect(film.state.subtitleCues.value).toHaveLength(1);
});

test("a menu offers what the engine has found in place of what it had before, and marks one of them", async () => {
  const { state, engine, told } = open("film", text("a"), text("old", { nativeTrackIndex: 0 }));
  engine.subtitleTracks = [{ language: "eng" }, { language: "eng", label: "SDH" }, { language: "spa" }];
  const offered = await listSubtitles(state);
  const names = ["a", "Default subtitles", "Subtitle 1 - [English]", "SDH - [English]", "Subtitle 3 - [Spanish]"];
  expect(offered.map(({ name }) => name)).toEqual(names);
  // Still "a", "old" and "none": listing builds its answer apart and leaves the state's own list
  // as it was.
  expect(state.subtitleSources.value).toHaveLength(3);
  for (const choice of offered) {
    expect(await chooseSubtitle(state, choice)).toBe(true);
    expect(shownSubtitle(offered, state.selectedSubtitleSource.value)).toBe(choice);
  }
  // One entry for each of the five choices, in order. The first two aren't tracks of the engine,
  // so it is told -1 and draws nothing itself.
  expect(told).toEqual(["subtitle -1", "subtitle -1", "subtitle 0", "subtitle 1", "subtitle 2"]);
  // An engine that counts otherwise
  expect(shownSubtitle(offered, { ...offered[4]!, nativeTrackIndex: 7 })).toBe(offered[4]);
  // Its text gives no lines, which is what a false answer reports.
  expect(await chooseSubtitle(state, text("empty", { content: "no cue" }))).toBe(false);
  expect(shownSubtitle(offered, null)).toBeUndefined();
});

test("a film's only sound in a manifest doesn't hide those that the engine has found", async () => {
  const { state, engine } = open("film");
  const only = { index: 0, label: "Original", language: null };
  state.manifestAudioTracks.value = [only];
  // A single known sound isn't taken as the full list, so the engine is asked. It has none yet,
  // and the manifest's one stays.
  expect(await listAudioTracks(state)).toEqual([only]);
  engine.audioTracks = [{ language: "spa" }, { language: "spa", label: "Comentario" }];
  const tracks = await listAudioTracks(state);
  expect(tracks.map(({ language }) => language)).toEqual(["spa", "spa"]);
  // Nobody chose and the engine marks none as selected, so the first counts as playing. Both are
  // Spanish, so after the switch below the language alone couldn't tell them apart.
  expect(playingAudioTrack(tracks, state.selectedAudioTrack.value)).toBe(tracks[0]);
  await selectAudioTrack(state, tracks[1]!);
  expect(playingAudioTrack(tracks, state.selectedAudioTrack.value)).toBe(tracks[1]);
});

const magnet = "magnet:?xt=urn:btih:abc";
// A torrent's sounds are looked for even without a wish. With one that can't be met, the engine is
// told to play the first, as it didn't say what it plays; without a wish it is told nothing.
test.each([
  ["the one that was chosen", { language: "es" }, ["sound 1 spa"], 1],
  ["the first, when that is gone", { language: "fr" }, ["sound 0 eng"], 0],
  ["the first, which plays anyway", null, [], 0],
])("the sound of a torrent's film is %s", async (_, wanted, told, index) => {
  const film = createTestState(magnet);
  film.state.pendingAudioSelection = wanted;
  // The look at 0 ms finds no tracks, and the one after 250 ms finds both.
  setTimeout(() => (film.engine.audioTracks = [{ language: "eng" }, { language: "spa" }]), 100);
  await discoverAudioTracks(film.state);
  expect([film.told, film.state.selectedAudioTrack.value?.index]).toEqual([told, index]);
});

test("the sound of any film comes back, and without a choice the one that the engine plays is marked", async () => {
  const film = createTestState("film.mkv", { titleKey: "tv:1" });
  film.engine.audioTracks = [
    { language: "spa", label: "Castellano" },
    { language: "spa", label: "Latino", selected: true },
  ];
  const [castellano, latino] = await listAudioTracks(film.state);
  expect(film.state.selectedAudioTrack.value).toBe(latino);
  await selectAudioTrack(film.state, castellano!);
  // Another address with the same `titleKey`, which is what lets the choice made in the first film
  // be found for this one.
  const next = createTestState("next.mkv", { titleKey: "tv:1" });
  next.engine.audioTracks = film.engine.audioTracks;
  await vi.waitFor(async () => {
    next.state.pendingAudioSelection = await loadAudioSelection(next.source);
    expect(next.state.pendingAudioSelection).not.toBeNull();
  });
  await discoverAudioTracks(next.state);
  // The engine reports "Latino" as playing while "Castellano" is wanted, so it has to be told. Had
  // the two been the same, the track would only have been marked.
  expect(next.told).toEqual(["sound 0 spa"]);
});

test("a sound is remembered in a language that other copies of the film know", async () => {
  const { state, source } = createTestState(magnet);
  await selectAudioTrack(state, { index: 1, label: "Voz", language: "spa" });
  // The engine's three-letter "spa" is stored as "es", while index and label stay as they were.
  await vi.waitFor(async () =>
    expect(await loadAudioSelection(source)).toEqual({ index: 1, label: "Voz", language: "es" }),
  );
});
