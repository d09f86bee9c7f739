/*
 * Checks how a track is matched with a remembered one, which tracks are marked at first, and what
 * selection is made from the marks. The shared samples are set up so that the reason shows in the
 * result: Spanish is the default sound while the preference asks for English, so audio "2" means
 * that the preference was followed.
 */
import { expect, test } from "vitest";
import type { CastSubtitleFile } from "../subtitles/subtitle_files.ts";
import { firstTrackMarks, trackSelection } from "./track_choice.ts";
import { type CastTrackPreference, trackMatchesPreference } from "./track_preference.ts";

// Case and extra spaces in names don't count, and en-GB matches en_US. A language that is "und" or
// empty doesn't stand in the way, but a different one does, and a blank name fails even where the
// languages agree.
test.each<[string, string, string, string, boolean]>([
  ["english", "en-GB", "English ", "en_US", true],
  ["English", "und", "English", "en", true],
  ["English", "es", "English", "en", false],
  ["Latin  American", "es", "latin american", "", true],
  ["Español", "es", "English", "es", false],
  ["", "es", " ", "es", false],
])("%s (%s) is what was called %s (%s): %s", (label, language, wanted, wantedLanguage, matches) => {
  expect(trackMatchesPreference({ label, language }, { label: wanted, language: wantedLanguage })).toBe(matches);
});

/**
 * Each sample's language is "und", so names alone decide. `further` replaces whole fields: passing
 * a `track` would drop the one built here.
 */
const entry = (label: string, further: Partial<CastSubtitleFile> = {}, isDefault = false): CastSubtitleFile => ({
  track: { url: `https://a/${label}`, label, language: "und", mimeType: "text/vtt", isDefault },
  text: null,
  hlsTrackId: null,
  keptTranslation: false,
  ...further,
});
const own = entry("own");
const ownDefault = entry("default", {}, true);
const translation = entry("translation", { keptTranslation: true });
const inside = entry("inside", { hlsTrackId: "7" }, true);
const audio = [
  { id: "1", label: "Español", language: "es", isDefault: true },
  { id: "2", label: "English", language: "en", isDefault: false },
];
const preference: CastTrackPreference = {
  audioLabel: "English",
  audioLanguage: null,
  automaticAudio: false,
  subtitleLabel: "own",
  subtitleLanguage: null,
  subtitlesDisabled: false,
};

// Expected are the audio id, the subtitle's index and whether remembering starts switched on. Null
// means no preference at all, {} the one above unchanged. A kept translation comes before a
// default, and "Latino" finds "Español latino" at index 1 but leaves remembering off, as it is
// merely similar.
test.each<[string, CastSubtitleFile[], Partial<CastTrackPreference> | null, unknown[]]>([
  ["nothing offered", [], null, ["1", -1, false]],
  ["no default", [own, entry("other")], null, ["1", 0, false]],
  ["a default", [own, ownDefault, inside], null, ["1", 1, false]],
  ["a default inside the film", [own, inside], null, ["1", 1, false]],
  ["a kept translation", [ownDefault, translation, inside], null, ["1", 1, false]],
  ["what was chosen before", [translation, own], {}, ["2", 1, true]],
  ["what was chosen before is gone", [ownDefault], {}, ["2", 0, false]],
  ["something like it", [own, entry("Español latino")], { subtitleLabel: "Latino" }, ["2", 1, false]],
  ["another sound was chosen", [own], { audioLabel: "Français" }, ["1", 0, false]],
  ["none was chosen", [own], { subtitlesDisabled: true, automaticAudio: true }, [null, -1, true]],
  ["no name was kept", [own, ownDefault], { subtitleLabel: null }, ["2", 1, true]],
])("marked at first with %s", (_, entries, changes, expected) => {
  const marks = firstTrackMarks(audio, entries, changes && { ...preference, ...changes });
  expect([marks.audioTrackId, marks.subtitleIndex, marks.remember]).toEqual(expected);
});

test("without a default, none is marked that may belong to another film", () => {
  // The true at the end takes away the fallback to the first entry: the "no default" row above
  // expects 0, this one -1. A default is still marked.
  expect(firstTrackMarks([], [own], null, true).subtitleIndex).toBe(-1);
  expect(firstTrackMarks([], [own, ownDefault], null, true).subtitleIndex).toBe(1);
});

test("another episode's subtitle is never marked, even if its name was chosen before", () => {
  // Only the second name contains "E02", so only that entry is a default; the first is the one the
  // preference names.
  const others = ["Show.S01E01.es.srt", "Show.S01E02.es.srt"].map((name) => entry(name, {}, name.includes("E02")));
  const first = { ...others[0]!, track: { ...others[0]!.track, isOfOtherVideo: true } };
  const marks = firstTrackMarks([], [first, others[1]!], { ...preference, subtitleLabel: "Show.S01E01.es.srt" }, true);
  expect(marks.subtitleIndex).toBe(1);
  // With no other entry to turn to, nothing is marked, in spite of the equal name.
  expect(firstTrackMarks([], [first], { ...preference, subtitleLabel: "Show.S01E01.es.srt" }, true).subtitleIndex).toBe(
    -1,
  );
});

test("only files go to the receiver, and a choice that no longer fits stays remembered", () => {
  const entries = [ownDefault, inside];
  const marks = { audioTrackId: null, remember: false };
  // Index 1 is the track inside the film, so its id goes out on its own and the list holds just
  // the file, no longer marked as default. Remembering is off in both selections; the last
  // argument alone makes `forgetPreference` differ.
  const insideChosen = trackSelection(audio, entries, { ...marks, subtitleIndex: 1 }, true);
  expect(insideChosen).toMatchObject({
    subtitles: [{ label: "default", isDefault: false }],
    hlsSubtitleTrackId: "7",
    disableHlsSubtitles: false,
    forgetPreference: true,
  });
  const none = trackSelection(audio, entries, { ...marks, subtitleIndex: -1 }, false);
  expect(none).toMatchObject({ hlsSubtitleTrackId: null, disableHlsSubtitles: true, forgetPreference: false });
  // A null audio id is stored as automatic sound, and index -1 as subtitles switched off.
  expect(none.preference).toMatchObject({ automaticAudio: true, subtitlesDisabled: true, subtitleLabel: null });
  // With no entries there is no track inside the film to switch off, so the flag stays false
  // although none is chosen.
  expect(trackSelection([], [], { ...marks, subtitleIndex: -1 }, false).disableHlsSubtitles).toBe(false);
});
