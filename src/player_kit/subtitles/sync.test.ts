/*
 * Checks how two heard lines become an offset and a speed factor, and how cues are then written
 * with the shifted times. A position is the subtitle's time multiplied by the factor, plus the
 * offset.
 */
import { expect, test } from "vitest";
import { inStep, positionOfSubtitle } from "../../shared/subtitles/subtitle_sync.ts";
import { syncedSubtitleFileName, writeSyncedSrt } from "./synced_srt.ts";
import { computeTwoPointSync } from "./two_point_sync.ts";

test("two lines that were heard show at those very moments, and are saved with those times", () => {
  // The factor is 625,000 / 600,000, about 1.0417, and the offset 70,000 - 60,000 × 1.0417 = 7500.
  // A cue of 960 ms therefore lasts 1000 ms in the saved file.
  const sync = computeTwoPointSync({ line: 60_000, position: 70_000 }, { line: 660_000, position: 695_000 })!;
  expect(sync).toEqual({ offset: 7500, speedFactor: expect.closeTo(1.0417, 4) });
  expect([60_000, 660_000].map((line) => positionOfSubtitle(line, sync))).toEqual([70_000, 695_000]);
  const cues = [60_000, 660_000].map((start) => ({ index: null, start, end: start + 960, texts: ["Hi"] }));
  expect(writeSyncedSrt(cues, sync)).toBe(
    "1\n00:01:10,000 --> 00:01:11,000\nHi\n\n2\n00:11:35,000 --> 00:11:36,000\nHi\n\n",
  );
});

// The lines must lie at least 30,000 ms apart, in either order: -24,000 / -30,000 is 0.8. A factor
// of 38 / 30, about 1.27, is refused.
test.each([
  ["nearly 30 s apart", 29_999, 30_000, null],
  ["a fifth slower", 30_000, 36_000, 1.2],
  ["much slower", 30_000, 38_000, null],
  ["the later line first", -30_000, -24_000, 0.8],
  ["the same line", 0, 0, null],
])("two points, %s", (_, line, position, factor) => {
  expect(computeTwoPointSync({ line: 0, position: 0 }, { line, position })?.speedFactor ?? null).toBe(factor);
});

test("lines from before the film and empty ones are not saved", () => {
  const cues = [
    { index: 1, start: 500, end: 1200, texts: ["gone"] },
    { index: 2, start: 1000, end: 2000, texts: [" a ", " ", "b"] },
    { index: 3, start: 3000, end: 4000, texts: [" "] },
  ];
  // The first cue would end at -300 and is dropped. The second runs from -500 to 500, so its start
  // is written as zero, and it gets number 1.
  expect(writeSyncedSrt(cues, { ...inStep, offset: -1500 })).toBe("1\n00:00:00,000 --> 00:00:00,500\na\nb\n\n");
  expect(writeSyncedSrt(cues.slice(2), inStep)).toBe("");
});

test.each([
  ["English", "Movie: Part 2", "Movie Part 2.English.synced.srt"],
  ["Subtitles.srt", null, "subtitle.Subtitles.srt.synced.srt"],
  ["a/b:c\n", "", "subtitle.a b c.synced.srt"],
  [null, "Film", "Film.synced.srt"],
])("the file of the subtitle %j of %j", (subtitle, title, expected) => {
  expect(syncedSubtitleFileName(subtitle, title)).toBe(expected);
});
