import { type ColorRole, type ColorScheme, colorRoles } from "./color_scheme.ts";
import { gradientStyle, themeGradient } from "./gradient.ts";
import { readableText, shadeForWhiteText } from "./readable_colors.ts";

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

const surfaces: readonly ColorRole[] = ["surface", "surfaceContainerHigh"];

export function buildPresetTheme(scheme: ColorScheme): AppTheme {
  const roles = colorRoles.map((role) => [`--color-${kebabCase(role)}`, scheme[role]]);
  const gradient = themeGradient(scheme);
  return {
    colorScheme: scheme,
    properties: {
      ...Object.fromEntries(roles),
      "--text-on-primary": readableText(scheme, ["primary"], ["onPrimary", "onPrimaryContainer"]),
      "--text-on-primary-container": readableText(scheme, ["primaryContainer"], ["onPrimaryContainer"]),
      "--text-on-secondary": readableText(scheme, ["secondary"], ["onSecondary"]),
      "--text-on-tertiary": readableText(scheme, ["tertiary"], ["onTertiary"]),
      "--text-on-error": readableText(scheme, ["error"], ["onError", "onErrorContainer"]),
      "--text-muted": readableText(scheme, surfaces, ["onSurfaceVariant", "onSurface"]),
      "--text-accent": readableText(scheme, surfaces, ["primary", "primaryContainer", "inversePrimary", "onSurface"]),
      "--text-error": readableText(scheme, surfaces, ["error", "onErrorContainer"]),
      "--gradient-accent": gradientStyle(gradient),
      "--gradient-accent-shaded": gradientStyle(shadeForWhiteText(gradient)),
    },
  };
}

function kebabCase(name: string): string {
  return name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}
