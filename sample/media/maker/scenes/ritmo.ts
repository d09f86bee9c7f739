/*
 * Builds the SVG markup of a grid of turning paper shapes, 8 by 5, for one phase of the loop. A
 * seeded sequence fixes the colours, shape and starting angle of each tile, and the phase adds the
 * turn.
 */
import { fill, px, scatter } from "./drawing.ts";

const colours = ["#e4572e", "#17bebb", "#ffc914", "#2e4057", "#f4a6a0", "#76b041"];
const tile = 120;

/** Rests, then turns once all the way round, and rests again. */
function turn(phase: number, start: number): number {
  // Stays at 0 for the first 0.22 of the round and at 1 from 0.78 on. The curve below starts and
  // stops softly, with 0.5 giving 180 degrees, and ends at 360, which looks the same as 0.
  const way = Math.min(1, Math.max(0, ((phase + start) % 1) * 1.8 - 0.4));
  return 360 * way * way * way * (way * (way * 6 - 15) + 10);
}

/** Paper shapes turning in a slow dance. */
export function ritmo(phase: number): string {
  const next = scatter(43);
  let drawn = "";
  for (let row = 0; row < 5; row++) {
    for (let column = 0; column < 8; column++) {
      const paper = colours[Math.floor(next() * colours.length)];
      const second = colours[Math.floor(next() * colours.length)];
      const kind = Math.floor(next() * 5);
      const begin = Math.floor(next() * 4) * 90;
      // Tiles on one diagonal turn together. The largest sum is 11, so each start stays below 1.
      const angle = begin + turn(phase, (row + column) / 13);
      const shape = [
        `<path d="M-54 54V-54A108 108 0 0 1 54 54Z" fill="${paper}"/>`,
        `<path d="M-54 0A54 54 0 0 1 54 0Z" fill="${paper}"/><path d="M-54 54A54 54 0 0 1 54 54Z" fill="${second}"/>`,
        `<circle r="54" fill="${paper}"/><path d="M0 -54A54 54 0 0 1 0 54Z" fill="${second}"/>`,
        `<circle r="46" fill="none" stroke="${paper}" stroke-width="15"/><circle r="20" cx="0" cy="-10" fill="${second}"/>`,
        `<path d="M-54 54L54 -54V54Z" fill="${paper}"/><circle r="17" cx="-24" cy="-24" fill="${second}"/>`,
      ][kind];
      // Corners reach about 76 from the centre while a tile is only 60 to its edge, so turning
      // shapes can overlap and later tiles lie on top.
      drawn += `<g transform="translate(${column * tile + 60} ${row * tile + 30}) rotate(${px(angle)})">${shape}</g>`;
    }
  }
  return fill("#f6ecd9") + drawn;
}
