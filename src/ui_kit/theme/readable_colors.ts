import { black, colorText, contrastRatio, luminance, mix, parseColor } from "./color.ts";
import type { ColorRole, ColorScheme } from "./color_scheme.ts";
import type { Gradient } from "./gradient.ts";

/** What text needs against its background. */
const readable = 4.5;

/**
 * Some schemes pair a colour with a text colour that is too close to it. The colour stays; its text takes the first
 * role that can be read on all of the backgrounds, or the one that comes nearest.
 */
export function readableText(
  scheme: ColorScheme,
  backgrounds: readonly ColorRole[],
  wanted: readonly ColorRole[],
): string {
  const worst = (text: string) => Math.min(...backgrounds.map((role) => contrastRatio(text, scheme[role])));
  const choices = [...wanted.map((role) => scheme[role]), "#10101A", "#FFFFFF", "#000000"];
  return choices.find((text) => worst(text) >= readable) ?? choices.sort((a, b) => worst(b) - worst(a))[0]!;
}

/** White bold text of at least 19 pixels can be read on this darker shade of the gradient. */
export function shadeForWhiteText(gradient: Gradient): Gradient {
  const highest = 1.05 / 3 - 0.05;
  return gradient.map((text) => {
    const color = parseColor(text);
    let share = 0;
    while (luminance(mix(color, black, share)) > highest) share += 0.01;
    return colorText(mix(color, black, share));
  }) as unknown as Gradient;
}
