/*
 * Checks which analyses `findDuplicate` takes for the same video. Each case sets one completed
 * record beside a wanted analysis, with track `v` chosen on both sides, and asks only whether a
 * match comes back.
 */
import { expect, test } from "vitest";
import { mediaAnalysisFromJson } from "../analysis/media_analysis.ts";
import { selectionFromJson } from "../analysis/media_selection.ts";
import { findDuplicate } from "./find_duplicate.ts";
import type { MediaDownloadRecord } from "./media_download_record.ts";

const selection = selectionFromJson({ videoId: "v" });
const analysis = (source: string, title: string, video: string) =>
  mediaAnalysisFromJson({ source, title, videoTracks: [{ id: "v", url: video }] });
/**
 * Holds just the fields that `findDuplicate` reads, hence the cast; a further field read there has
 * to be added here.
 */
const isThere = (record: ReturnType<typeof analysis>, wanted: ReturnType<typeof analysis>) => {
  const there = { analysis: record, selection, state: "completed" } as Partial<MediaDownloadRecord>;
  return findDuplicate([there as MediaDownloadRecord], wanted, selection) !== null;
};

test.each([
  ["the same video", analysis("https://a.b/2.mpd", "Dos", "https://c.d/v"), true],
  ["the same title and address with other passes", analysis("https://a.b/1.mpd?y", " uno ", "https://e.f/v"), true],
  ["another title at that address", analysis("https://a.b/1.mpd?y", "Dos", "https://e.f/v"), false],
])("%s is looked for", (_, wanted, expected) => {
  expect(isThere(analysis("https://a.b/1.mpd?x", "Uno", "https://c.d/v"), wanted)).toBe(expected);
});

test("films whose pieces lie in one folder are different ones", () => {
  // The closing slash makes the source stand in for the track's address, so `1.mpd` and `2.mpd`
  // are compared, not the shared folder.
  const [one, two] = ["1", "2"].map((name) => analysis(`https://a.b/${name}.mpd`, name, "https://c.d/"));
  expect(isThere(one!, two!)).toBe(false);
});
