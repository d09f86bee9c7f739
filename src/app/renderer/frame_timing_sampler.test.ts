/*
 * Checks the sampler with fake timers and a listener that the test calls by hand, and the
 * calculation with a plain array. The sampler cases walk through the delay, the batches and the
 * window in that order, then count the reports.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { FrameTiming } from "../../platform/index.ts";
import { FrameTimingSampler, metricsOf } from "./frame_timing_sampler.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Raster times rise in steps of 1000 µs, so the expected quantiles can be read off the index: the
 * sixth frame takes 6000.
 */
const framesOf = (count: number): FrameTiming[] =>
  Array.from({ length: count }, (_, index) => ({ buildUs: 100, rasterUs: (index + 1) * 1000 }));

test.each([
  ["59 frames say nothing", [59], 0],
  ["60 frames are reported after the window", [60], 1],
  ["600 frames are reported at once, and only once", [600, 600], 1],
])("%s", async (_, batches, reports) => {
  // Stands in for the platform's stream. Stopping puts the empty function back, so the second
  // batch of 600 reaches nobody.
  let hear = (_frames: readonly FrameTiming[]) => {};
  const reportFrameMetrics = vi.fn(async () => {});
  const onFrameTimings = (listener: typeof hear) => {
    hear = listener;
    return () => void (hear = () => {});
  };
  new FrameTimingSampler({ onFrameTimings, readRefreshRate: async () => 60, reportFrameMetrics });
  // The sampler subscribes only after its start delay; batches sent earlier would go to the empty
  // function.
  await vi.advanceTimersByTimeAsync(10_000);
  for (const count of batches) hear(framesOf(count));
  await vi.advanceTimersByTimeAsync(180_000);
  expect(reportFrameMetrics).toHaveBeenCalledTimes(reports);
});

test("the figures of ten frames on a display that doesn't say its rate", () => {
  // 1,000,000 / 50 µs is the budget; a frame that takes exactly that is in time.
  const frames = framesOf(10).map((frame, index) => (index === 9 ? { ...frame, rasterUs: 20_000 } : frame));
  const figures = { frames: 10, rasterP50Us: 6000, rasterP90Us: 20_000, buildP90Us: 100 };
  expect(metricsOf(frames, 50)).toEqual({ ...figures, slowPermille: 0, refreshHz: 50 });
  expect(metricsOf(frames, 0)).toEqual({ ...figures, slowPermille: 100, refreshHz: 60 });
});
