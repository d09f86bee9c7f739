/**
 * Every film of the sample carries its running time at the top, twice: as digits, and as a row of marks (light: one,
 * dark: nought, the lowest first) from which a test reads the second that a picture belongs to.
 */
const count = 12;
const spacing = 0.0125;
const first = { x: 0.745, y: 0.031 };

/** The marks' places, as parts of the picture's width and height. */
export const timeMarks = Array.from({ length: count }, (_, bit) => ({
  seconds: 2 ** bit,
  x: first.x + bit * spacing,
  y: first.y,
}));

/** The whole second that a picture shows. `brightness` answers 0 to 255 for a place given in parts of the picture. */
export function readTimeMarks(brightness: (x: number, y: number) => number): number {
  let seconds = 0;
  for (const mark of timeMarks) {
    if (brightness(mark.x, mark.y) > 127) seconds += mark.seconds;
  }
  return seconds;
}
