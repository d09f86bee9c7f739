/*
 * Draws small maps as text to check which box `nearestBox` chooses. `go` turns a drawing into
 * boxes, searches from "@" and answers the name it reached, or null. The last test gives
 * coordinates instead, because cells of a drawing can't overlap.
 */
import { expect, test } from "vitest";
import { type Box, type Direction, nearestBox } from "./nearest_box.ts";

/** Each letter or digit covers its cells of 10 × 10; "@" has the focus. */
function go(drawing: string, direction: Direction, straightOnly = false): string | null {
  const boxes = new Map<string, Box>();
  drawing
    .trim()
    .split("\n")
    .forEach((line, row) => {
      [...line.trim()].forEach((name, column) => {
        if (name === ".") return;
        // The first cell met fixes left and top, later ones move right and bottom: "a" in
        // `sideBar` spans 20 to 59 across and 0 to 19 down. So a name must fill a rectangle.
        const { left, top } = boxes.get(name) ?? { left: column * 10, top: row * 10 };
        boxes.set(name, { left, top, right: column * 10 + 9, bottom: row * 10 + 9 });
      });
    });
  const from = boxes.get("@")!;
  boxes.delete("@");
  // Keys and values share one order, so the index leads back to the name; -1 finds none.
  return [...boxes.keys()][nearestBox(from, [...boxes.values()], direction, straightOnly)] ?? null;
}

const grid = `
  a.b.c
  .....
  d.@.e
  .....
  f.g.h`;

const shortRow = `
  a.b.@
  .....
  c....`;

const sideBar = `
  1.aaaa
  2.aaaa
  3.....
  ..@.b.`;

const wideAbove = `
  aaaaaaaaaa
  ..........
  b........@`;

const farAhead = `
  @.....
  ..b...
  ......
  a.....`;

test.each([
  ["the four neighbours in a grid", grid, "up", "b"],
  ["", grid, "down", "g"],
  ["", grid, "left", "d"],
  ["", grid, "right", "e"],
  ["a shorter row below", shortRow, "down", "c"],
  ["nothing further that way", shortRow, "right", null],
  ["a wide control above, from its end", wideAbove, "up", "a"],
  ["what lies straight ahead before what is nearer", farAhead, "down", "a"],
  ["from the page to the side bar", sideBar, "left", "3"],
  ["within the page, not into the side bar", sideBar, "up", "a"],
] as const)("%s", (_, drawing, direction, expected) => {
  expect(go(drawing, direction)).toBe(expected);
});

test("inside a group, a step to the side stays on its line", () => {
  expect(go(farAhead, "right")).toBe("b");
  expect(go(farAhead, "right", true)).toBeNull();
});

test("a control that grew into its neighbours still finds them", () => {
  // It reaches 3 into each neighbour; up to 49, half their width of 98, would pass.
  const grown = { left: 95, top: -5, right: 205, bottom: 155 };
  const neighbours = [
    { left: 0, top: 0, right: 98, bottom: 150 },
    { left: 202, top: 0, right: 300, bottom: 150 },
  ];
  expect([nearestBox(grown, neighbours, "left"), nearestBox(grown, neighbours, "right")]).toEqual([0, 1]);
});
