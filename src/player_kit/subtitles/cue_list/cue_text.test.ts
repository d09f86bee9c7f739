/*
 * Checks how the cue list finds its current line under a shifted and stretched timing, and how it
 * prints texts and times.
 */
import { expect, test } from "vitest";
import { inStep } from "../../../shared/subtitles/subtitle_sync.ts";
import { cleanCueText, currentCueIndex, formatCueTime } from "./cue_text.ts";

const cueAt = (start: number, ...texts: string[]) => ({ index: null, start, end: start + 1, texts });

test("the line that is said is the last that has begun", () => {
  const cues = [cueAt(2000), cueAt(5000), cueAt(9000)];
  // A start of 5000 is said at 5000 × 1.2 + 1000 = 7000, so 6999 still gives the first cue and
  // 7000 the second.
  const fitted = { offset: 1000, speedFactor: 1.2 };
  const positions = [0, 6999, 7000, 60_000];
  expect(positions.map((position) => currentCueIndex(cues, position, fitted))).toEqual([0, 0, 1, 2]);
  expect(currentCueIndex([], 5000, inStep)).toBe(0);
});

test("lines are shown plain, with their time", () => {
  expect(cleanCueText(cueAt(0, "<i>Hello</i>", "  world"))).toBe("Hello world");
  expect([65_000, 3_599_999, 3_723_000].map(formatCueTime)).toEqual(["01:05", "59:59", "1:02:03"]);
});
