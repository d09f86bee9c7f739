/*
 * Turns a colour scheme into the custom properties that the style sheets read. The roles come
 * first, written straight from the scheme; texts, fills and gradients derived from several roles
 * follow. It only returns data and touches no document, so the caller has to apply the properties.
 */
import { parseColor } from "./color.ts";
import { type ColorScheme, colorRoles } from "./color_scheme.ts";
import { gradientStyle, themeGradient } from "./gradient.ts";
import { accentFill, shadeForWhiteText, textOn, textOnPage } from "./readable_colors.ts";

/** A scheme with all that the style sheets read, as custom properties of the document. */
export interface AppTheme {
  readonly colorScheme: ColorScheme;
  readonly properties: Readonly<Record<`--${string}`, string>>;
}

/** The light and the dark theme of one choice. */
export interface ThemePair {
  readonly light: AppTheme;
  readonly dark: AppTheme;
}

/**
 * The property names follow from the role names, so renaming a role renames two properties that
 * style sheets may read.
 */
export function buildPresetTheme(scheme: ColorScheme): AppTheme {
  // Each role is written twice: `onPrimary` as #FFFFFF gives `--color-on-primary: #FFFFFF` and
  // `--rgb-on-primary: 255 255 255`.
  const roles = colorRoles.flatMap((role) => [
    [`--color-${kebabCase(role)}`, scheme[role]],
    [`--rgb-${kebabCase(role)}`, channels(scheme[role])],
  ]);
  const gradient = themeGradient(scheme);
  // Fill and text come from one call and belong together.
  const accent = accentFill(scheme);
  return {
    colorScheme: scheme,
    properties: {
      ...Object.fromEntries(roles),
      "--text-on-primary": textOn(scheme, "primary", "onPrimary", "onPrimaryContainer"),
      "--text-on-primary-container": textOn(scheme, "primaryContainer", "onPrimaryContainer"),
      "--text-on-secondary": textOn(scheme, "secondary", "onSecondary"),
      "--text-on-tertiary": textOn(scheme, "tertiary", "onTertiary"),
      "--text-on-error": textOn(scheme, "error", "onError", "onErrorContainer"),
      "--text-muted": textOnPage(scheme, "onSurfaceVariant"),
      "--text-accent": textOnPage(scheme, "primary"),
      "--text-secondary": textOnPage(scheme, "secondary"),
      "--text-tertiary": textOnPage(scheme, "tertiary"),
      "--text-error": textOnPage(scheme, "error"),
      "--fill-accent": accent.fill,
      "--rgb-fill-accent": channels(accent.fill),
      "--text-on-fill-accent": accent.text,
      "--gradient-accent": gradientStyle(gradient),
      "--gradient-accent-shaded": gradientStyle(shadeForWhiteText(gradient)),
    },
  };
}

/** For shades of a colour, as in `rgb(var(--rgb-surface) / 80%)`: televisions know no `color-mix`. */
function channels(color: string): string {
  // Parsing gives fractions, and rounding brings back the bytes: #10101A becomes "16 16 26".
  return parseColor(color)
    .map((channel) => Math.round(channel * 255))
    .join(" ");
}

/**
 * Expects a small first letter, as a capital there would put a dash in front.
 */
function kebabCase(name: string): string {
  return name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}
