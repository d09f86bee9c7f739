import { signal } from "@preact/signals";
import type { ColorScheme } from "./color_scheme.ts";
import { type Gradient, themeGradient } from "./gradient.ts";
import { marqueeDark } from "./marquee.ts";

/** The scheme of the theme in force, for code that isn't a view. */
export const currentColorScheme = signal<ColorScheme>(marqueeDark);

export function accentGradient(): Gradient {
  return themeGradient(currentColorScheme.value);
}
