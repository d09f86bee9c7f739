/*
 * Feeds WatchedPlace a report per second on a fake clock, then checks the place it gives and the
 * pairs that reach its keep callback.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WatchedPlace } from "./watched_place.ts";

const minute = 60_000;
const saved: number[][] = [];

beforeEach(() => {
  saved.length = 0;
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test.each([
  { name: "a clip", lengthMs: 0.5 * minute, watchedMs: 0.5 * minute, isTitle: false },
  { name: "a longer one that was left", lengthMs: 8 * minute, watchedMs: 4 * minute, isTitle: false },
  { name: "a longer one that was watched", lengthMs: 8 * minute, watchedMs: 6 * minute, isTitle: true },
  { name: "the film", lengthMs: 90 * minute, watchedMs: 1 * minute, isTitle: true },
])("the title is where $name leaves it: $isTitle", async ({ lengthMs, watchedMs, isTitle }) => {
  const startMs = 10 * minute;
  // With a start at 10 minutes, the 8-minute video counts as another one until 5 minutes were
  // played: 4 leave the title at its start, 6 move it.
  const place = new WatchedPlace(startMs, async (...args) => saved.push(args));
  for (let positionMs = 0; positionMs <= watchedMs; positionMs += 1000) {
    place.moveTo(positionMs, lengthMs);
    vi.advanceTimersByTime(1000);
  }
  await place.save();
  expect(place.positionMs).toBe(isTitle ? watchedMs : startMs);
  // Nothing awaits the save that this starts, but it reaches the callback before its first pause,
  // so `saved` is complete below.
  place.end();
  expect(place.hasEnded).toBe(isTitle);
  expect(saved).toEqual(
    isTitle
      ? [
          [watchedMs, lengthMs],
          [lengthMs, lengthMs],
        ]
      : [],
  );
});

test("who goes back after the film's end finds the new place", async () => {
  const place = new WatchedPlace(0, async (...args) => saved.push(args));
  place.moveTo(90 * minute, 90 * minute);
  place.end();
  // 20 minutes lie well before the last 5 seconds, which takes the end back.
  place.moveTo(20 * minute, 90 * minute);
  await place.save();
  expect([place.hasEnded, saved.at(-1)]).toEqual([false, [20 * minute, 90 * minute]]);
});
