import { timeMarks } from "../time_marks.ts";

export const frameRate = 24;

/** A picture has a dark bar at the top and one at the bottom, as wide films have; the upper holds the running time. */
export type Size = { width: number; height: number; bar: number };

/** `bar` is a whole number of coding blocks (16 pixels), and so is each of the strips of this height below it. */
export function sizeOf(width: number, height: number): Size {
  return { width, height, bar: Math.floor(height / 16 / 15) * 16 };
}

export function clockFilters({ width, height, bar }: Size): string[] {
  const side = Math.max(3, Math.round(bar * 0.28));
  return [
    `drawtext=fontfile=fonts/clock.woff:textfile=text/clock.txt:fontcolor=0xf0ece4:fontsize=${Math.round(bar * 0.62)}:x=${Math.round(width * 0.905)}:y=${Math.round(bar * 0.54)}-ascent/2`,
    ...timeMarks.map((mark) => {
      const corner = { x: Math.round(mark.x * width - side / 2), y: Math.round(mark.y * height - side / 2) };
      const isLit = `mod(floor((t+0.001)/${mark.seconds}),2)`;
      const box = (colour: string) => `drawbox=x=${corner.x}:y=${corner.y}:w=${side}:h=${side}:color=${colour}:t=fill`;
      return `${box("0x30343c")},${box("0xf0ece4")}:enable='${isLit}'`;
    }),
  ];
}
