/*
 * Checks in numbers where the mini window lands, beside areas to keep clear and after the page
 * turns.
 */
import { expect, test } from "vitest";
import { type Area, freePlace, inTurnedPage } from "./mini_place.ts";

const page = { width: 1000, height: 800 };
const size = { width: 300, height: 170 };

// With a margin of 12, left may reach 1000 - 300 - 12 = 688 and top 800 - 170 - 12 = 618. The
// banner at 700 lifts the top to 518.
test.each<[string, [left: number, top: number], Area[], [left: number, top: number]]>([
  ["stays where it is free", [100, 100], [[500, 500, 900, 600]], [100, 100]],
  ["comes back into the page", [2000, -50], [], [688, 12]],
  ["rises above a banner", [688, 618], [[0, 700, 1000, 800]], [688, 518]],
  ["finds the nearest side of what it lies on", [350, 300], [[400, 200, 600, 700]], [88, 300]],
  ["has nowhere to go", [200, 200], [[0, 0, 1000, 800]], [200, 200]],
])("the mini window %s", (_, [left, top], keepClear, expected) => {
  const place = freePlace({ ...size, left, top }, page, keepClear);
  expect([place.left, place.top]).toEqual(expected);
});

test("the mini window keeps its corner when the phone is turned", () => {
  const [upright, lying] = [
    { width: 390, height: 844 },
    { width: 844, height: 390 },
  ];
  const below = { width: 240, height: 135, left: 138, top: 697 };
  const above = { ...below, left: 12, top: 60 };
  // The box lies right of and below the middle, so it moves with those edges: 138 + 454 = 592 and
  // 697 - 454 = 243.
  expect(inTurnedPage(below, upright, lying)).toEqual({ ...below, left: 592, top: 243 });
  expect(inTurnedPage(above, upright, lying)).toEqual(above);
});
