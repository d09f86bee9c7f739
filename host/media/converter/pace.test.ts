/*
 * Feeds a pace with parts of 500 ms of film and a working time for each, and checks its verdict
 * after the last.
 */
import { expect, test } from "vitest";
import { Pace } from "./pace.ts";

// With 480 ms of work a part counts 500 * 0.9 - 480 = -30; fifty make -1500, below the limit of
// -1000.
test.each([
  { name: "a fast machine", parts: Array(100).fill(100), isTooSlow: false },
  { name: "a fast machine that stands still once", parts: [100, 5000, 100], isTooSlow: false },
  { name: "one that has worked ahead", parts: [...Array(40).fill(50), ...Array(8).fill(1200)], isTooSlow: false },
  { name: "half the speed", parts: Array(3).fill(1000), isTooSlow: true },
  { name: "hardly any time left over", parts: Array(50).fill(480), isTooSlow: true },
])("$name: $isTooSlow", ({ parts, isTooSlow }) => {
  const pace = new Pace();
  for (const workMs of parts) pace.note(500, workMs);
  expect(pace.isTooSlow).toBe(isTooSlow);
});
