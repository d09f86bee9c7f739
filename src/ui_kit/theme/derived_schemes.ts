/*
 * Derives a full colour scheme from five or six seeds. The dark and the light builder each parse
 * their seeds and state their own rules, and one shared function fills the roles from both.
 * Colours stay fractions through all the mixing and become text only at the end, so no rounding
 * adds up on the way.
 */
import { black, colorText, contrastingTextColor, mix, parseColor, type Rgb, white } from "./color.ts";
import type { Brightness, ColorRole, ColorScheme } from "./color_scheme.ts";

/**
 * A full record, so the compiler reports a role that was left out.
 */
type Colors = Record<ColorRole, Rgb>;

/** Six seeds: primary container, surface, surface accent, primary, secondary, tertiary. */
export type DarkSeeds = readonly [string, string, string, string, string, string];
/** Five seeds: primary container, primary, secondary, surface, tertiary. */
export type LightSeeds = readonly [string, string, string, string, string];

export function buildDarkPresetScheme(seeds: DarkSeeds): ColorScheme {
  // The names follow the tuple's order, which differs from the light one: the surface is second
  // here and fourth there.
  const [container, surface, accent, primary, secondary, tertiary] = seeds.map(parseColor);
  return scheme("dark", container!, surface!, primary!, secondary!, tertiary!, {
    containerShare: 0.25,
    // Three quarters of the way to white, which keeps a hint of the role's hue: a channel of 0.2
    // becomes 0.8.
    onContainer: (color) => mix(color, white, 0.75),
    errors: ["#FF6B7A", "#3A0008", "#5C1320", "#FFD9DD"],
    onSurface: mix(white, accent!, 0.08),
    lowest: mix(surface!, black, 0.3),
    layers: [0.1, 0.2, 0.3, 0.4].map((share) => mix(surface!, accent!, share)),
    variantShare: 0.35,
    outlineVariant: mix(surface!, accent!, 0.7),
    inverseSurface: null,
  });
}

export function buildLightPresetScheme(seeds: LightSeeds): ColorScheme {
  const [container, primary, secondary, surface, tertiary] = seeds.map(parseColor);
  return scheme("light", container!, surface!, primary!, secondary!, tertiary!, {
    containerShare: 0.22,
    // The opposite way, towards black: a channel of 0.5 becomes 0.2.
    onContainer: (color) => mix(color, black, 0.6),
    errors: ["#D6283E", "#FFFFFF", "#FFDADF", "#5C0A16"],
    onSurface: mix(parseColor("#14101F"), primary!, 0.12),
    lowest: white,
    layers: [0.03, 0.06, 0.09, 0.13].map((share) => mix(surface!, primary!, share)),
    variantShare: 0.38,
    outlineVariant: mix(surface!, primary!, 0.18),
    inverseSurface: mix(black, primary!, 0.15),
  });
}

/**
 * Holds what differs between dark and light; the other roles follow the same formulas in both.
 */
interface Rules {
  /**
   * How far a container lies from the surface (0) towards its role's colour (1).
   */
  containerShare: number;
  onContainer(color: Rgb): Rgb;
  /**
   * In this order: error, text on it, its container, text on that.
   */
  errors: readonly [string, string, string, string];
  onSurface: Rgb;
  lowest: Rgb;
  /**
   * Four are needed, from low to highest. They are read by index, so a shorter list would compile
   * and then fail when the colours are written as text.
   */
  layers: Rgb[];
  /**
   * How far secondary text fades from `onSurface` towards the surface.
   */
  variantShare: number;
  outlineVariant: Rgb;
  /** Null: as `onSurface`. */
  inverseSurface: Rgb | null;
}

/**
 * Text on the main colours is picked by their luminance, dark ink above 0.45 and white otherwise,
 * while the error colours bring their own. The five colours share one type, so swapped arguments
 * go unnoticed by the compiler.
 */
function scheme(
  brightness: Brightness,
  primaryContainer: Rgb,
  surface: Rgb,
  primary: Rgb,
  secondary: Rgb,
  tertiary: Rgb,
  rules: Rules,
): ColorScheme {
  const { onSurface, layers } = rules;
  const [error, onError, errorContainer, onErrorContainer] = rules.errors.map(parseColor);
  const colors: Colors = {
    primary,
    onPrimary: contrastingTextColor(primary),
    primaryContainer,
    onPrimaryContainer: contrastingTextColor(primaryContainer),
    secondary,
    onSecondary: contrastingTextColor(secondary),
    secondaryContainer: mix(surface, secondary, rules.containerShare),
    onSecondaryContainer: rules.onContainer(secondary),
    tertiary,
    onTertiary: contrastingTextColor(tertiary),
    tertiaryContainer: mix(surface, tertiary, rules.containerShare),
    onTertiaryContainer: rules.onContainer(tertiary),
    error: error!,
    onError: onError!,
    errorContainer: errorContainer!,
    onErrorContainer: onErrorContainer!,
    surface,
    onSurface,
    surfaceContainerLowest: rules.lowest,
    surfaceContainerLow: layers[0]!,
    surfaceContainer: layers[1]!,
    surfaceContainerHigh: layers[2]!,
    surfaceContainerHighest: layers[3]!,
    onSurfaceVariant: mix(onSurface, surface, rules.variantShare),
    outline: mix(onSurface, surface, 0.62),
    outlineVariant: rules.outlineVariant,
    shadow: black,
    scrim: black,
    inverseSurface: rules.inverseSurface ?? onSurface,
    onInverseSurface: surface,
    inversePrimary: mix(primary, white, 0.4),
    surfaceTint: primary,
  };
  // Here the fractions become "#RRGGBB": a channel of 0.25 is rounded to 64 and written as 40.
  const texts = Object.fromEntries(Object.entries(colors).map(([role, color]) => [role, colorText(color)]));
  return { brightness, ...(texts as Record<ColorRole, string>) };
}
