/*
 * Drives the reporter frame by frame with a stubbed window of 400 by 800 and a platform channel
 * that records what it is sent. Nothing is drawn until the test calls `drawFrame`, and each
 * `splice(0)` empties the record for the next check.
 */
import { signal } from "@preact/signals";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { type KeepClearArea, keepClearAreas } from "../../ui_kit/index.ts";
import { reportKeepClear } from "./keep_clear_reporter.ts";

const areas = keepClearAreas as Set<KeepClearArea>;
const sent: unknown[] = [];
let drawFrame = () => {};

beforeEach(() => {
  vi.stubGlobal("innerWidth", 400);
  vi.stubGlobal("innerHeight", 800);
  vi.stubGlobal("requestAnimationFrame", (draw: () => void) => {
    drawFrame = draw;
    return 1;
  });
  vi.stubGlobal("cancelAnimationFrame", () => {
    drawFrame = () => {};
  });
  const invoke = async (_: string, { keepClear }: { keepClear: unknown }) => void sent.push(keepClear);
  setPlatform({ channel: () => ({ invoke, handle: () => () => {} }) } as unknown as Platform);
});
afterEach(() => {
  areas.clear();
  vi.unstubAllGlobals();
});

function place(left: number, top: number, width: number, height: number): KeepClearArea {
  const area = { isMounted: true, box: () => ({ left, top, width, height }) };
  areas.add(area);
  return area;
}

test("the mini window hears of the areas on the screen when they change, and anew whenever it shows", () => {
  const isShowing = signal(false);
  const stop = reportKeepClear(isShowing);
  const banner = place(10.4, -20, 320, 50);
  // This one lies below the window's 800 and the next has no width, so neither is ever reported.
  place(0, 900, 400, 50);
  place(0, 0, 0, 50);
  expect(sent.splice(0)).toEqual([]);

  isShowing.value = true;
  drawFrame();
  // The banner is clipped and rounded: right is 10.4 + 320 = 330.4, so 330, and bottom is -20 + 50
  // = 30.
  expect(sent.splice(0)).toEqual([[[10, 0, 330, 30]]]);
  isShowing.value = false;
  // Hiding cancelled the frame, so this does nothing.
  drawFrame();
  isShowing.value = true;
  expect(sent.splice(0)).toEqual([[[10, 0, 330, 30]]]);

  areas.delete(banner);
  drawFrame();
  // A second frame without a change sends nothing more.
  drawFrame();
  expect(sent.splice(0)).toEqual([[]]);
  stop();
});
