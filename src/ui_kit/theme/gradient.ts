import { colorText, mix, parseColor } from "./color.ts";
import type { ColorScheme } from "./color_scheme.ts";

/** From the top left corner to the bottom right one. */
export type Gradient = readonly [from: string, to: string];

export function themeGradient(scheme: ColorScheme): Gradient {
  return [scheme.primary, colorText(mix(parseColor(scheme.primary), parseColor(scheme.secondary), 0.5))];
}

export function gradientStyle([from, to]: Gradient): string {
  return `linear-gradient(to bottom right, ${from}, ${to})`;
}
