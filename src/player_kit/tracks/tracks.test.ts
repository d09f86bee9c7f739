/*
 * Checks how tracks are read from an engine's reports, named for the viewer and found again in
 * another list. Most cases are rows of a table: the input first, the expected result last. One
 * test platform is installed before the first case and closed after the last, and the expected
 * texts are the English ones. The lists for finding tracks again are shared between cases that
 * expect places in them, so a track put in or moved shifts those numbers.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { labelForMatch, seriesKeyOfName } from "../sources/episode_names.ts";
import { audioTracksFromMaps } from "./audio_matching.ts";
import { closestTrack, type KnownTrack } from "./closest_track.ts";
import { parseEmbeddedSubtitleTracks } from "./embedded_subtitles.ts";
import { subtitleTrackLabel } from "./language_names.ts";

let tested: TestPlatform;
beforeAll(async () => {
  // The hook is awaited, so no case runs before the platform is in place.
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

// Expected are index, label and language. A blank label is numbered from the index plus one, so
// index 1 becomes "Audio 2"; a map without an index takes its place in the list, here 0. "[x]"
// names no language and therefore stays in the label.
test.each([
  [{ index: 0, label: "English", language: "eng" }, [0, "English - [English]", "eng"]],
  [{ index: 1, label: " ", language: "spa" }, [1, "Audio 2 - [Spanish]", "spa"]],
  [{ index: 2, label: "Latino [lat]", language: "und" }, [2, "Latino - [Latin Spanish]", "es-419"]],
  [{ index: 4 }, [4, "Audio 5", null]],
  [{ label: "Director – [x]" }, [0, "Director – [x]", null]],
  [{ index: "3" as never, label: "Voz · [es]" }, [3, "Voz - [Spanish]", "es"]],
])("an engine's sound %o", (map, expected) => {
  expect(audioTracksFromMaps([map]).map(({ index, label, language }) => [index, label, language])).toEqual([expected]);
});

// Only the fields written in a row are compared. "und" counts as no label and no codec: the track
// at index 2 is then called "Subtitle 3", and the codec is taken from the MIME type.
test.each([
  [
    { index: 2, language: "spa", label: "und" },
    { index: 2, label: "Subtitle 3 - [Spanish]", language: "es" },
  ],
  [{ label: "Commentary [eng]" }, { index: 0, label: "Commentary - [English]", language: "en" }],
  [{ label: "Spanish - [spa]", language: "spa" }, { label: "Spanish - [Spanish]" }],
  [{ label: "Signs [x]" }, { label: "Signs [x]", language: null, forced: false }],
  [{ codec: "hdmv_pgs_subtitle" }, { bitmap: true }],
  [
    { codec: "und", mimeType: "application/dvbsubs" },
    { bitmap: true, codec: "application/dvbsubs" },
  ],
  [{ label: "Forcé" }, { forced: true }],
  [{ forced: 1 as never }, { forced: true }],
])("an engine's subtitle %o", (map, expected) => {
  expect(parseEmbeddedSubtitleTracks([map])[0]).toMatchObject(expected);
});

// Three ways to write an episode, at the middle or the start of the name, must leave the same
// text.
test("the episode is no part of a subtitle's name", () => {
  expect(["Show 1x02 (ES)", "Show - Episodio 12 - es", "S1 E3 SHOW es"].map(labelForMatch)).toEqual(
    Array(3).fill("show es"),
  );
});

// The key is what stands before the episode mark. It is null when nothing stands there, and also
// when there is no mark: a year in brackets isn't one.
test.each([
  ["Show.S01E02.The_Title.mkv", "series:show"],
  ["Línea nocturna T1 · E2", "series:linea nocturna"],
  ["S01E02.mkv", null],
  ["Vértice (2020).mkv", null],
])("the series of %s", (name, key) => {
  expect(seriesKeyOfName(name)).toBe(key);
});

/**
 * The plain English track comes after the commentary and the one for the deaf, so that taking the
 * first of the right language would fail.
 */
const film: KnownTrack[] = [
  { label: "Spanish forced", language: "spa" },
  { label: "Castellano", language: "spa" },
  { label: "Latino", language: "spa" },
  { label: "English Commentary", language: "eng" },
  { label: "English SDH", language: "eng" },
  { label: "English", language: "eng" },
];
/**
 * The same kinds of track told by other means: forced by its flag instead of its label, a region
 * by the tag alone, "CC" instead of "SDH".
 */
const other: KnownTrack[] = [
  { label: "Español", language: "es", forced: true },
  { label: null, language: "es-ES" },
  { label: "Español latinoamericano", language: "es-419" },
  { label: "Director's commentary", language: "en" },
  { label: null, language: "en" },
  { label: "Полные", language: "rus" },
  { label: "Надписи", language: "rus" },
  { label: "CC", language: "en" },
];
// The number is the expected place in the list given, -1 for no track. With a slice it counts from
// the slice's start: in `film.slice(3, 5)` the track for the deaf is at 1. Where index 4 is wanted
// with the label "x", 5 is expected, as the track at 4 is for the deaf.
test.each<[string, KnownTrack[], KnownTrack, number]>([
  ...film.map((track, index): [string, KnownTrack[], KnownTrack, number] => [
    "itself",
    film,
    { ...track, index },
    index,
  ]),
  ["a name that the menus have made", film, { label: "Latino - [Spanish]", language: "es" }, 2],
  ["the kind of Spanish", other, film[2]!, 2],
  ["the other kind of Spanish", other, film[1]!, 1],
  ["never a forced one after a normal one", other.slice(0, 1), film[1]!, -1],
  ["a forced one by its mark alone", other, film[0]!, 0],
  ["the place, where names say nothing", film, { label: "x", language: "en", index: 4 }, 5],
  ["the first for everybody", other, { label: "x", language: "en" }, 4],
  ["the one for the deaf", other, film[4]!, 7],
  ["the one for the deaf, where it is the only one", film.slice(3, 5), other[4]!, 1],
  ["never a commentary after a normal one", film.slice(3, 4), other[4]!, -1],
  ["a name in other letters", other, { label: "надписи", language: "ru", index: 5 }, 6],
  [
    "never signs and songs after all lines",
    [{ label: "Signs & Songs", language: "en" }],
    { label: "Full", language: "en" },
    -1,
  ],
  ["the other code of Norwegian", [{ language: "nob" }], { language: "nor" }, 0],
  ["never another language", other, { label: "Director's commentary", language: "fr", index: 3 }, -1],
  ["a name without a language", other, { label: "director's COMMENTARY " }, 3],
])("a track is found again by %s: %#", (_, tracks, wanted, place) => {
  // Each track gets its place as its index, by which the result is recognised.
  const placed = tracks.map((track, index) => ({ ...track, index }));
  expect(closestTrack(placed, wanted)?.index ?? -1).toBe(place);
});

/**
 * Tracks of which only the label is known, so that the language has to be read from it.
 */
const names = (...labels: string[]): KnownTrack[] => labels.map((label) => ({ label }));
// Each row has several names for one regional speech, then three tracks in rising order of fit:
// another region, no region named, the right region.
test.each<[string, KnownTrack[], KnownTrack[]]>([
  [
    "Brazil",
    [{ language: "pt-BR" }, ...names("Português (Brasil)", "Brazilian", "Show.S01E01.PT.BR.srt")],
    [{ label: "Portuguese", language: "pt-PT" }, { language: "por" }, { label: "Brazil", language: "por" }],
  ],
  [
    "Taiwan",
    [{ language: "zh-TW" }, ...names("繁體中文", "Chinese (Traditional)", "[Team] Show - 01 [繁體].ass")],
    [{ label: "简体中文", language: "chi" }, { label: "Chinese" }, { label: "Traditional", language: "chi" }],
  ],
  [
    "Quebec",
    [{ language: "fr-CA" }, ...names("VFQ", "Français canadien", "Show.S01E03.fr-CA.srt")],
    [{ label: "VFF", language: "fre" }, { label: "VF" }, { label: "Français (Canada)", language: "fre" }],
  ],
  [
    "Latin America",
    [{ language: "es-MX" }, ...names("Español (Latino)", "Latino", "Spanish Latin American")],
    [{ label: "Castellano" }, { language: "es" }, { label: "LATAM", language: "spa" }],
  ],
])("the speech of %s comes back, however the next episode names it", (_, wanted, tracks) => {
  // The best track is taken away step by step. For Brazil the answer goes from "Brazil" to plain
  // "por", and then to "pt-PT", since another region is still better than nothing. `toBe` also
  // demands the very object that was passed in, not a copy.
  for (const track of wanted) {
    expect(closestTrack(tracks, track)).toBe(tracks[2]);
    expect(closestTrack(tracks.slice(0, 2), track)).toBe(tracks[1]);
    expect(closestTrack(tracks.slice(0, 1), track)).toBe(tracks[0]);
  }
});

// A language that the label repeats is listed once. In "English - Forced - [English]" the bracket
// and the language are split off, "Forced" is removed from what remains, and the mark is added at
// the end. "Signs & Songs" keeps its words and gets the mark as well.
test.each([
  ["English", "eng", "English"],
  ["English (SDH)", "eng", "English · SDH"],
  ["English - Forced - [English]", "en", "English (forced)"],
  ["English - Director's commentary", "eng", "English · Director's commentary"],
  [null, "pt-BR", "Portuguese (Brazil)"],
  ["繁體", "chi", "Chinese (Traditional)"],
  ["Show.S01E02.es.srt", null, "Spanish · Show.S01E02.es.srt"],
  ["Subtitle 3 - [Portuguese (Brazil)]", "pt-BR", "Portuguese (Brazil)"],
  ["Signs", null, "Signs"],
  ["Signs & Songs", "eng", "English · Signs & Songs (forced)"],
])("the subtitle %s (%s) is listed as %s", (label, language, listed) => {
  // The flag is false throughout, so "(forced)" can come from the label alone.
  expect(subtitleTrackLabel({ label, language, forced: false })).toBe(listed);
});
