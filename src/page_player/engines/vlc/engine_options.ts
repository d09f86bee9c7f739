import type { Display } from "./display.ts";

const smallestSize = 10;
const largestSize = 48;
const largestScale = 4;

/** How the engine starts: it draws its subtitles in this look as long as it runs. `fontColor`: an ARGB number. */
export function engineOptions(fontSize: number, fontColor: number, display: Display | null): string[] {
  const scale = Math.min(largestScale, Math.max(1, display?.scale ?? 1));
  const size = Math.round(Math.min(largestSize, Math.max(smallestSize, fontSize)) * scale);
  return [`--freetype-fontsize=${size}`, `--freetype-color=${fontColor & 0xffffff}`, "--quiet"];
}
