/*
 * Checks how languages are read from loose text, how the tracks that an engine reports are turned
 * into labelled ones, and how a remembered choice is found among them again. Nearly all of it is
 * tables, in which a row holds the input and the exact result, so a changed rule or score shows up
 * as a single failing row.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { audioTrackMatches, audioTracksFromMaps } from "./audio_matching.ts";
import { parseEmbeddedSubtitleTracks } from "./embedded_subtitles.ts";
import { languageCodeOf } from "./languages.ts";
import { findEmbeddedTrack, labelForMatch, subtitleChoiceScore } from "./subtitle_matching.ts";

let tested: TestPlatform;
// The platform is set for the whole module before the first test, since the functions under test
// aren't handed one.
beforeAll(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

// A region is dropped, as in "es-MX", but Latin American Spanish written out keeps a code of its
// own, even with doubled blanks. "und" and "unknown" count as no language.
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

// A blank label is replaced by the place counted from 1: index 1 gives "Audio 2". A language in
// brackets stands in for "und", while an unknown one such as "[x]" stays part of the label.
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

// Languages that differ decide against a track even when label or place agree. The place counts
// only as a last resort, and the last row has no index, so it finds nothing.
test.each([
  ["an equal language", { language: "es" }, { language: "spa" }, true],
  ["another kind of Spanish", { language: "es", index: 0 }, { language: "es-419" }, false],
  ["another language, with the same label", { language: "en", label: "a" }, { language: "fra", label: "a" }, false],
  ["the same label", { label: "Director commentary" }, { label: "director COMMENTARY ", index: 3 }, true],
  ["the same place only", { label: "a", index: 0 }, { label: "b" }, true],
  ["nothing", { label: "a" }, { label: "b" }, false],
])("a remembered sound is found by %s", (_, wanted, track, expected) => {
  expect(audioTrackMatches(wanted, { index: 0, label: null, language: null, ...track })).toBe(expected);
});

// Only the fields named in a row are compared. A codec of "und" gives way to the MIME type, and
// "Forcé" in the label is enough to make a track forced.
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

// The remembered language is null throughout, so it has to come from the label. Latin Spanish
// scores 60 against its own kind, 40 against plain Spanish and 20 against Castilian. A missing
// "Forced" halves 60 to 30, an unwanted one gives 0. "Capítulo 3" and "Capítulo 4" share nothing
// but an episode marker, which scores 0.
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

// Three ways to write an episode, along with case, dashes and brackets, all have to leave the same
// words.
test("the episode is no part of a subtitle's name", () => {
  expect(["Show 1x02 (ES)", "Show - Episodio 12 - es", "S1 E3 SHOW es"].map(labelForMatch)).toEqual(
    Array(3).fill("show es"),
  );
});

// In the third row the index 1 would fit a track, yet the language rules it out.
test.each([
  ["by language", { name: "Subs - [Spanish]" }, 1],
  ["by language, forced ones apart", { name: "x", language: "es", forced: true }, 2],
  ["never in another language", { language: "fr", nativeTrackIndex: 1 }, undefined],
  ["by a name that only one has", { name: " signs " }, 3],
  ["by place, when the name says nothing", { name: "other", nativeTrackIndex: 3 }, 3],
])("a subtitle inside the medium is found again %s", (_, wanted, index) => {
  // Without an index of their own the tracks are numbered by place, 0 to 3, which is what the
  // table expects.
  const tracks = parseEmbeddedSubtitleTracks([
    { language: "en" },
    { language: "spa" },
    { language: "spa", forced: true },
    { label: "Signs" },
  ]);
  // What a row leaves out is null or false, so that only the clues it names can find the track.
  const source = { name: null, language: null, forced: false, nativeTrackIndex: null, ...wanted };
  expect(findEmbeddedTrack(tracks, source)?.index).toBe(index);
});
