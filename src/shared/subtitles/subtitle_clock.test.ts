/*
 * Checks which text shows at a moment of the film, and when changes are told. A film that stands
 * still is asked for single positions. One that runs is driven by fake timers, which move
 * `Date.now` too, so its position and the clock's waits advance together.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cuesOfText } from "./cue_source.ts";
import { SubtitleClock } from "./subtitle_clock.ts";
import { inStep, type SubtitleSync } from "./subtitle_sync.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The second begins as the first ends, and the third overlaps it from 2000 to 3000. The blank
 * lines must not show.
 */
const cues = [
  { index: 1, start: 0, end: 1000, texts: ["a", " "] },
  { index: 2, start: 1000, end: 3000, texts: ["<i>b", " ", "c</i>"] },
  { index: 3, start: 2000, end: 8000, texts: ["d"] },
];

/** What shows at a position of a film that stands still. */
function shownAt(positionMs: number, sync: SubtitleSync = inStep): string {
  let shown = "";
  const clock = new SubtitleClock(
    () => ({ positionMs, speed: 0 }),
    ({ texts }) => {
      shown = texts.join("|");
    },
  );
  clock.setSync(sync);
  clock.use(cuesOfText(cues));
  return shown;
}

test.each<[string, number, SubtitleSync?]>([
  ["a", 1000],
  ["<i>b\nc</i>", 1000.01],
  ["<i>b\nc</i>", 2500],
  ["d", 3001],
  ["", 8001],
  ["a", 5000, { offset: 60_000, speedFactor: 1 }],
  ["<i>b\nc</i>", 3000, { offset: 1000, speedFactor: 1 }],
  // 2 s and 1.25 × 6.4 s
  ["d", 10_000, { offset: 2000, speedFactor: 1.25 }],
  ["", 12_001, { offset: 2000, speedFactor: 1.25 }],
])("%s shows at %d ms, shifted by %j", (texts, positionMs, sync) => {
  expect(shownAt(positionMs, sync)).toBe(texts);
});

test("a film that runs is told of each change once, when it comes", () => {
  const told: [number, string][] = [];
  const begin = Date.now();
  const now = () => ({ positionMs: (Date.now() - begin) * 2, speed: 2 });
  const clock = new SubtitleClock(now, ({ texts }) => told.push([now().positionMs, texts.join("|")]));
  clock.setSync({ offset: 500, speedFactor: 1 });
  clock.use(cuesOfText(cues.slice(1)));
  vi.advanceTimersByTime(10_000);
  // After the last cue the clock still wakes at least once a second; taking its source away ends
  // that.
  clock.use(null);
  expect(vi.getTimerCount()).toBe(0);
  expect(told.map(([, texts]) => texts)).toEqual(["<i>b\nc</i>", "d", ""]);
  // The changes at 1000, 3000 and 8000 in the text, each moved by the offset of 500.
  for (const [place, at] of [1500, 3500, 8500].entries()) {
    expect(told[place]![0]).toBeGreaterThanOrEqual(at);
    expect(told[place]![0]).toBeLessThan(at + 50);
  }
});
