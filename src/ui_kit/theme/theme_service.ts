/*
 * Holds the chosen look and language in signals and derives the theme from them. The setters
 * change the signals and write the choice to the persistent box, while restoreChoice changes them
 * without writing. Whoever reads currentTheme inside an effect is run again when the look or the
 * brightness changes. A preset takes precedence over a library scheme, and themes once built are
 * kept for as long as the service lives.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { setNameLanguage } from "../../shared/items/index.ts";
import {
  type AppLocale,
  type AppLocalizations,
  lookupAppLocalizations,
  resolveAppLocale,
} from "../texts/app_localizations.ts";
import { setFormattingLocale } from "../texts/dates.ts";
import { type AppTheme, buildPresetTheme, type ThemePair } from "./app_theme.ts";
import { buildLibraryScheme, defaultLibraryScheme, type LibraryScheme } from "./library_schemes.ts";
import { marquee, type ThemePreset } from "./presets.ts";

/**
 * Lets the registry's functions know the type that belongs to this name.
 */
declare module "../../services/registry.ts" {
  interface Services {
    themeService: ThemeService;
  }
}

/** The look and the language in force. */
export class ThemeService {
  /**
   * Looked up during construction, so the box must be registered before the service is created.
   */
  readonly #box = find("persistentBox");
  readonly #locale = signal<AppLocale | null>(null);
  readonly #strings = signal(lookupAppLocalizations("en"));
  readonly #isDark = signal(true);
  readonly #preset = signal<ThemePreset | null>(marquee);
  readonly #colorScheme = signal<LibraryScheme | null>(null);
  /**
   * Presets are kept by id and library schemes by the object itself, so an equal copy of a scheme
   * would be built anew.
   */
  readonly #presetThemes = new Map<string, ThemePair>();
  readonly #libraryThemes = new Map<LibraryScheme, ThemePair>();

  /** Null until one is set. */
  get locale(): ReadonlySignal<AppLocale | null> {
    return this.#locale;
  }

  get strings(): ReadonlySignal<AppLocalizations> {
    return this.#strings;
  }

  get isDark(): ReadonlySignal<boolean> {
    return this.#isDark;
  }

  /** Null while a library scheme is in force. */
  get preset(): ReadonlySignal<ThemePreset | null> {
    return this.#preset;
  }

  /** Ignored while a preset is in force. */
  get colorScheme(): ReadonlySignal<LibraryScheme | null> {
    return this.#colorScheme;
  }

  /**
   * Dates and item names are switched before the signals, because a changed signal runs its
   * effects at once. In the other order an effect that formats a date would still use the old
   * language.
   */
  setAppLocale(locale: string, persist = true): void {
    const resolved = resolveAppLocale(locale);
    setFormattingLocale(resolved);
    setNameLanguage(resolved);
    this.#strings.value = lookupAppLocalizations(resolved);
    this.#locale.value = resolved;
    if (persist) void this.#box.set("localeLanguageCode", resolved);
  }

  setDarkMode(isDark: boolean): void {
    void this.#box.set("isDarkThemeMode", isDark);
    this.#isDark.value = isDark;
  }

  setBrandPreset(preset: ThemePreset): void {
    if (this.#preset.value === preset) return;
    this.#preset.value = preset;
    // The prefix sets presets apart from library schemes, which are stored by their bare id:
    // "brand:ocean" against "sky".
    void this.#box.set("appThemeChoice", `brand:${preset.id}`);
  }

  /** Null changes nothing. */
  setColorScheme(scheme: LibraryScheme | null): void {
    if (!scheme) return;
    // Has to be worked out before the signals change. With sky chosen, then ocean, then sky again,
    // the scheme is the same as before, but the preset stood over it, so the choice must be
    // stored.
    const changed = this.#colorScheme.value !== scheme || this.#preset.value !== null;
    // Set while the preset still hides it. Clearing the preset first would let effects show the
    // previous scheme for a moment.
    this.#colorScheme.value = scheme;
    this.#preset.value = null;
    if (changed) void this.#box.set("appThemeChoice", scheme.id);
  }

  /** Takes over a stored choice without storing it again: a library scheme, or else a preset. */
  restoreChoice(choice: LibraryScheme | ThemePreset): void {
    // Only a library scheme has a seed, which is what tells the two kinds apart here.
    if ("seed" in choice) {
      this.#colorScheme.value = choice;
      this.#preset.value = null;
    } else {
      this.#preset.value = choice;
    }
  }

  /**
   * Answers marquee while a library scheme is in force, so it doesn't tell whether a preset is
   * chosen; the preset signal does.
   */
  currentBrandPreset(): ThemePreset {
    return this.#preset.value ?? marquee;
  }

  /**
   * Builds both brightnesses together at the first request. Switching between dark and light
   * afterwards only picks the other half.
   */
  currentThemePair(): ThemePair {
    const preset = this.#preset.value;
    if (preset) {
      return cached(this.#presetThemes, preset.id, () => ({
        light: buildPresetTheme(preset.lightScheme),
        dark: buildPresetTheme(preset.darkScheme),
      }));
    }
    const scheme = this.#colorScheme.value ?? defaultLibraryScheme;
    return cached(this.#libraryThemes, scheme, () => ({
      light: buildPresetTheme(buildLibraryScheme(scheme, "light")),
      dark: buildPresetTheme(buildLibraryScheme(scheme, "dark")),
    }));
  }

  /** The dark or the light one of the pair. */
  currentTheme(): AppTheme {
    const pair = this.currentThemePair();
    return this.#isDark.value ? pair.dark : pair.light;
  }
}

/**
 * Takes undefined for a missing entry, so a make that answers undefined would be called again each
 * time.
 */
function cached<K, V>(cache: Map<K, V>, key: K, make: () => V): V {
  let value = cache.get(key);
  if (value === undefined) cache.set(key, (value = make()));
  return value;
}
