import { black, colorText, contrastRatio, luminance, mix, parseColor } from "./color.ts";
import type { ColorRole, ColorScheme } from "./color_scheme.ts";
import type { Gradient } from "./gradient.ts";

/** What text needs against its background. */
const readable = 4.5;

// Some schemes pair a colour with a text colour that is too close to it. The scheme's colours stay as they are; the
// texts take the colours that follow here.

/** The first of the roles that can be read on the background, else dark or white. */
export function textOn(scheme: ColorScheme, background: ColorRole, ...roles: readonly ColorRole[]): string {
  const choices = [...roles.map((role) => scheme[role]), "#10101A", "#FFFFFF"];
  return choices.find((text) => contrastRatio(text, scheme[background]) >= readable) ?? "#000000";
}

/** The role's colour, brought as close to the ordinary text colour as it takes to be read on pages and panels. */
export function textOnPage(scheme: ColorScheme, role: ColorRole): string {
  const surfaces = [scheme.surface, scheme.surfaceContainerHighest];
  const [from, to] = [parseColor(scheme[role]), parseColor(scheme.onSurface)];
  for (let share = 0; share < 1; share += 0.04) {
    const text = colorText(mix(from, to, share));
    if (surfaces.every((surface) => contrastRatio(text, surface) >= readable)) return text;
  }
  return scheme.onSurface;
}

/**
 * Of a button that stands out: the main colour with its own text colour. Where a shade darker is enough for white text,
 * that looks better than dark text.
 */
export function accentFill(scheme: ColorScheme): { readonly fill: string; readonly text: string } {
  if (scheme.onPrimary === "#FFFFFF") {
    for (let share = 0; share <= 0.14; share += 0.01) {
      const fill = colorText(mix(parseColor(scheme.primary), black, share));
      if (contrastRatio("#FFFFFF", fill) >= readable) return { fill, text: "#FFFFFF" };
    }
  }
  return { fill: scheme.primary, text: textOn(scheme, "primary", "onPrimary", "onPrimaryContainer") };
}

/** White bold text of at least 19 pixels can be read on this darker shade of the gradient. */
export function shadeForWhiteText(gradient: Gradient): Gradient {
  const highest = 1.05 / 3 - 0.05;
  const shade = (text: string) => {
    const color = parseColor(text);
    let share = 0;
    while (luminance(mix(color, black, share)) > highest) share += 0.01;
    return colorText(mix(color, black, share));
  };
  return [shade(gradient[0]), shade(gradient[1])];
}
