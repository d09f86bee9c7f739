/*
 * Checks in which order dragging and stepping make the scrubber pause, seek and play. A fake
 * playback logs its calls, and each of its seeks stays open until the test calls the matching
 * function in `seeks`, so the scrubber can be observed while the medium lags behind.
 */
import { signal } from "@preact/signals";
import { afterEach, expect, test, vi } from "vitest";
import type { ControlledPlayback } from "./controlled_playback.ts";
import { Scrubber } from "./scrubber.ts";

/** Playback whose seeks arrive when the test says so. */
function createSlowPlayback(wasPlaying: boolean) {
  const calls: string[] = [];
  const seeks: (() => void)[] = [];
  const isPlaying = signal(wasPlaying);
  const playback: ControlledPlayback = {
    isPlaying,
    positionMs: signal(0),
    buffered: signal([]),
    durationMs: 100_000,
    canFollow: true,
    play: () => calls.push("play"),
    pause() {
      calls.push("pause");
      // A second drag then finds the film paused, so the scrubber has to remember by itself that
      // it was playing.
      isPlaying.value = false;
    },
    seek(position) {
      calls.push(String(position));
      return new Promise<void>((resolve) => seeks.push(resolve));
    },
    thumbnail: async () => null,
  };
  return { calls, seeks, scrubber: new Scrubber(playback) };
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * A timer fires after the promise callbacks that are already due, so what follows a resolved seek
 * has run by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  ["a film that plays is paused once and goes on after the last seek", true, ["pause", "1000", "2000", "3000"], "play"],
  ["a paused film stays paused", false, ["1000", "2000", "3000"], null],
])("dragged, with slow seeks: %s", async (_, wasPlaying, during, after) => {
  const { calls, seeks, scrubber } = createSlowPlayback(wasPlaying);
  scrubber.begin();
  for (const position of [1000, 2000, 3000]) scrubber.dragTo(position);
  scrubber.end();
  // The third seek has outdated these two, so their arrival must not start the film.
  seeks[0]!();
  seeks[1]!();
  await settled();
  expect(calls).toEqual(during);
  seeks[2]!();
  await settled();
  expect(calls).toEqual(after ? [...during, after] : during);
});

test("a second drag that begins before the film has arrived doesn't leave it paused", async () => {
  const { calls, seeks, scrubber } = createSlowPlayback(true);
  for (const position of [1000, 5000]) {
    scrubber.begin();
    scrubber.dragTo(position);
    seeks.at(-1)!();
    // Only the second seek is handled while its drag lasts, which leaves it to `end` to start the
    // film.
    if (position === 5000) await settled();
    scrubber.end();
  }
  await settled();
  expect(calls).toEqual(["pause", "1000", "5000", "play"]);
});

test("arrow keys add up to one seek, 10 s for each press, a moment after the last", () => {
  vi.useFakeTimers();
  // The scrubber calls `window.setTimeout`, which has to be the faked one.
  vi.stubGlobal("window", globalThis);
  const { calls, scrubber } = createSlowPlayback(true);
  for (let press = 0; press < 8; press++) {
    scrubber.step(1);
    // One millisecond short of the wait, so each press starts it anew.
    vi.advanceTimersByTime(349);
  }
  expect(calls).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(calls).toEqual(["80000"]);
});
