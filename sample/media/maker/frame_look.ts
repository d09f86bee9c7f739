import { timeMarks } from "../time_marks.ts";
import type { SceneName } from "./scenes/index.ts";

/** A picture has a dark bar at the top for the running time and one at the bottom for the scene's title. */
export type Size = { width: number; height: number; bar: number };

/** `bar` is a whole number of coding blocks (16 pixels), and so is each of the strips of this height below it. */
export function sizeOf(width: number, height: number): Size {
  return { width, height, bar: Math.floor(height / 16 / 15) * 16 };
}

/** The scene between the bars, with its title. Paths are below the working folder. */
export function sceneFilters(scene: SceneName, { width, height, bar }: Size): string[] {
  const foot = height - bar;
  return [
    `movie=loops/${scene}.mp4`,
    `scale=${width}:${height}:flags=bilinear`,
    `drawbox=x=0:y=0:w=${width}:h=${bar}:color=black:t=fill`,
    `drawbox=x=0:y=${foot}:w=${width}:h=${bar}:color=black:t=fill`,
    `drawtext=fontfile=fonts/title.woff:textfile=text/${scene}.txt:fontcolor=0xd8d4cc:fontsize=${Math.round(bar * 0.56)}:x=${bar}:y=${foot}+${Math.round(bar * 0.4)}-ascent/2`,
  ];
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
