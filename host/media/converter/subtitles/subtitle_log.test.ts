/*
 * Checks that a log stays silent about a range when its reading began too late.
 */
import { expect, test } from "vitest";
import { SubtitleLog } from "./subtitle_log.ts";

test("a reading answers only where it knows what already shows", () => {
  const log = new SubtitleLog("subrip", false, "");
  const stretch = log.begin(62_000);
  log.add(stretch, { timeMs: 66_000, durationMs: 4000, data: Buffer.from("Hi") });
  log.passed(stretch, 90_000);
  // Needs a reading from 59,000 on; the next call needs 62,000, just covered.
  expect(log.cues(63_000, 80_000)).toBeNull();
  expect(log.cues(66_000, 80_000)?.cues).toMatchObject([{ startMs: 66_000, text: "Hi" }]);
});
