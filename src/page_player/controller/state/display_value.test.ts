/*
 * Checks on a fake clock how a held value moves on, which values of the next engine end the hold,
 * and how buffered ranges are merged meanwhile. Each test starts with a film playing at one
 * minute, already published and then held.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { freshVideoValue, type VideoValue } from "../../engines/video_value.ts";
import { DisplayValue } from "./display_value.ts";

const minute = 60_000;
const left: VideoValue = { ...freshVideoValue, duration: 90 * minute, position: minute, isPlaying: true };
let display: DisplayValue;
const shown = () => display.value.value;

beforeEach(() => {
  vi.useFakeTimers();
  display = new DisplayValue();
  display.publish(left);
  display.hold(left);
});
afterEach(() => {
  display.release();
  vi.useRealTimers();
});

test("while the engine changes, the film seems to go on, for four seconds at most", () => {
  vi.advanceTimersByTime(1000);
  expect(shown().position).toBe(minute + 1000);
  // The tick at 4000 ms ends the hold without moving the position, so the last step shown is that
  // of 3500 ms.
  vi.advanceTimersByTime(9000);
  expect(shown().position).toBe(minute + 3500);
});

// The hold began at 60 000, so with 1500 ms of tolerance a playing value takes over from 58 500
// on: 59 000 does, 10 000 doesn't.
test.each([
  ["one without a length is passed over", { duration: null, position: 0 }, minute + 1000],
  ["one that is far behind is passed over", { position: 10_000 }, minute + 1000],
  ["one that doesn't play yet is passed over", { position: minute, isPlaying: false }, minute + 1000],
  ["one that is nearly there takes over", { position: minute - 1000 }, minute - 1000],
  ["one with an error takes over", { errorDescription: "gone", position: 5 }, 5],
])("of the values of the next engine, %s", (_, change, position) => {
  vi.advanceTimersByTime(1000);
  display.publish({ ...left, ...change });
  expect(shown().position).toBe(position);
});

test.each([
  [10_200, [[0, 20_000]]],
  [
    10_300,
    [
      [0, 10_000],
      [10_300, 20_000],
    ],
  ],
])("what was fetched joins where at most a quarter of a second is missing: %i", (start, expected) => {
  // Position 0 is too far behind to end the hold, so both values are merged; the start of -5 is
  // cut to 0.
  display.publish({ ...left, position: 0, buffered: [{ start: -5, end: 10_000 }] });
  display.publish({ ...left, position: 0, buffered: [{ start, end: 20_000 }] });
  expect(shown().buffered.map((range) => [range.start, range.end])).toEqual(expected);
});
