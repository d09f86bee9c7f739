import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { labelForMatch, seriesKeyOfName } from "../sources/episode_names.ts";
import { audioTracksFromMaps } from "./audio_matching.ts";
import { closestTrack, type KnownTrack } from "./closest_track.ts";
import { parseEmbeddedSubtitleTracks } from "./embedded_subtitles.ts";
import { languageCodeOf } from "./languages.ts";
import { subtitleChoiceScore } from "./subtitle_matching.ts";

let tested: TestPlatform;
beforeAll(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

test.each([
  ["pt_BR", "pt"],
  [" Latin  American Spanish ", "es-419"],
  ["es-MX", "es"],
  ["und", null],
  ["unknown", null],
  [null, null],
])("the language of %s", (text, code) => {
  expect(languageCodeOf(text)).toBe(code);
});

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

test.each([
  ["Español (Latino)", "Spanish Latin American", null, 60],
  ["Español (Latino)", "Spanish", null, 40],
  ["Español (Latino)", "Castellano", null, 20],
  ["Español (Latino)", "x", "es-MX", 60],
  ["English Forced", "English", null, 30],
  ["English", "English Forced", null, 0],
  ["Show S01E02 Team", "show.s01e03.team", null, 100],
  ["Show S01E02 Team", "Other", null, 0],
  ["Capítulo 3", "Capítulo 4", null, 0],
])("after %s, %s (%s) scores %d", (last, label, language, score) => {
  expect(subtitleChoiceScore({ label: last, language: null }, label, language)).toBe(score);
});

test("the episode is no part of a subtitle's name", () => {
  expect(["Show 1x02 (ES)", "Show - Episodio 12 - es", "S1 E3 SHOW es"].map(labelForMatch)).toEqual(
    Array(3).fill("show es"),
  );
});

test.each([
  ["Show.S01E02.The_Title.mkv", "series:show"],
  ["Línea nocturna T1 · E2", "series:linea nocturna"],
  ["S01E02.mkv", null],
  ["Vértice (2020).mkv", null],
])("the series of %s", (name, key) => {
  expect(seriesKeyOfName(name)).toBe(key);
});

const film: KnownTrack[] = [
  { label: "Spanish forced", language: "spa" },
  { label: "Castellano", language: "spa" },
  { label: "Latino", language: "spa" },
  { label: "English", language: "eng" },
  { label: "English SDH", language: "eng" },
];
const other: KnownTrack[] = [
  { label: "Español", language: "es", forced: true },
  { label: null, language: "es-ES" },
  { label: "Español latinoamericano", language: "es-419" },
  { label: "Director's commentary", language: "en" },
  { label: null, language: "en" },
  { label: "Полные", language: "rus" },
  { label: "Надписи", language: "rus" },
];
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
  ["the place, where names say nothing", other, { label: "x", language: "en", index: 4 }, 4],
  ["the first of the language", other, { label: "x", language: "en" }, 3],
  ["a name in other letters", other, { label: "надписи", language: "ru", index: 5 }, 6],
  ["never another language", other, { label: "Director's commentary", language: "fr", index: 3 }, -1],
  ["a name without a language", other, { label: "director's COMMENTARY " }, 3],
])("a track is found again by %s: %#", (_, tracks, wanted, place) => {
  const placed = tracks.map((track, index) => ({ ...track, index }));
  expect(closestTrack(placed, wanted)?.index ?? -1).toBe(place);
});
