/*
 * Joins presets and library schemes into one list of looks and prepares what is shown of each. A
 * preset already holds both of its schemes, while those of a library scheme are built when its
 * display is asked for. From there both kinds take the same way, through one function that reduces
 * a scheme to its swatch.
 */
import type { ColorScheme } from "./color_scheme.ts";
import { buildLibraryScheme, type LibraryScheme, librarySchemes } from "./library_schemes.ts";
import { lookName } from "./look_names.ts";
import { type ThemePreset, themePresets } from "./presets.ts";

/** One entry of the list of looks: a preset or a library scheme, the other is null. */
export interface ThemeChoice {
  /**
   * Exactly one of the two fields is set. themeChoiceDisplay relies on it: when this one is null
   * it uses the other without a check.
   */
  readonly preset: ThemePreset | null;
  readonly colorScheme: LibraryScheme | null;
}

export interface Swatch {
  readonly primary: string;
  readonly primaryContainer: string;
  readonly secondary: string;
  readonly secondaryContainer: string;
  readonly tertiary: string;
  readonly tertiaryContainer: string;
  readonly appBar: string;
  readonly error: string;
}

export interface ThemeChoiceDisplay {
  readonly name: string;
  readonly description: string;
  readonly lightSwatch: Swatch;
  readonly darkSwatch: Swatch;
}

/**
 * Serves library schemes too, once they are built. The bar has no role of its own in a scheme and
 * takes the surface colour.
 */
function presetSwatch(scheme: ColorScheme): Swatch {
  const { primary, primaryContainer, secondary, secondaryContainer, tertiary, tertiaryContainer, error } = scheme;
  return {
    primary,
    primaryContainer,
    secondary,
    secondaryContainer,
    tertiary,
    tertiaryContainer,
    appBar: scheme.surface,
    error,
  };
}

/** The presets, then the library schemes. */
export function themeChoices(): readonly ThemeChoice[] {
  // The entries are new objects on each call. To tell whether two are the same look, compare the
  // preset or the scheme inside, not the entry.
  return [
    ...themePresets.map((preset) => ({ preset, colorScheme: null })),
    ...librarySchemes.map((colorScheme) => ({ preset: null, colorScheme })),
  ];
}

export function themeChoiceDisplay({ preset, colorScheme }: ThemeChoice): ThemeChoiceDisplay {
  if (preset) {
    return {
      name: lookName(preset.displayName),
      description: `${preset.displayName} palette`,
      lightSwatch: presetSwatch(preset.lightScheme),
      darkSwatch: presetSwatch(preset.darkScheme),
    };
  }
  const { name, description } = colorScheme!;
  // Builds two whole schemes on each call and keeps neither, unlike ThemeService, which holds on
  // to its themes.
  return {
    name: lookName(name),
    description,
    lightSwatch: presetSwatch(buildLibraryScheme(colorScheme!, "light")),
    darkSwatch: presetSwatch(buildLibraryScheme(colorScheme!, "dark")),
  };
}
