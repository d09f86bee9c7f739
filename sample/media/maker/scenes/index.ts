import { arrecife } from "./arrecife.ts";
import { aurora } from "./aurora.ts";
import { bahia } from "./bahia.ts";
import { ciudad } from "./ciudad.ts";
import { desierto } from "./desierto.ts";
import { canvas } from "./drawing.ts";
import { orbita } from "./orbita.ts";
import { pradera } from "./pradera.ts";
import { ritmo } from "./ritmo.ts";
import { sierra } from "./sierra.ts";

/** Every scene draws itself at a moment between 0 and 1, and ends as it began, so that it can go on for ever. */
const scenes = { sierra, bahia, aurora, desierto, orbita, ciudad, arrecife, pradera, ritmo };

export type SceneName = keyof typeof scenes;

export function drawScene(
  name: SceneName,
  phase: number,
  { width, height }: { width: number; height: number },
): string {
  const view = `viewBox="0 0 ${canvas.width} ${canvas.height}" width="${width}" height="${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${view} preserveAspectRatio="none">${scenes[name](phase)}</svg>`;
}
