/*
 * Applies choices of look and language to the theme service and publishes the result. A look
 * travels from its position in `choices` to the service, and the finished scheme then goes into
 * the currentColorScheme signal, which redraws its readers. The positions of `choices` and
 * `displays` match, so callers can pass the index of what they drew.
 */
import { computed } from "@preact/signals";
import { languageChangedKey } from "../../catalogue/favorites/title_language.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import {
  type AppLocale,
  currentColorScheme,
  type LibraryScheme,
  type ThemeChoice,
  type ThemeChoiceDisplay,
  themeChoiceDisplay,
  themeChoices,
} from "../../ui_kit/index.ts";

declare module "../../services/registry.ts" {
  interface Services {
    themeSettingsController: ThemeSettingsController;
  }
}

interface ThemeChange {
  readonly isDark?: boolean;
  readonly colorScheme?: LibraryScheme | null;
}

/** Changes theme and language, on every screen at once. */
export class ThemeSettingsController {
  readonly #theme = find("themeService");
  readonly #state = find("appStateController");
  readonly #box = find("persistentBox");

  readonly choices: readonly ThemeChoice[] = themeChoices();
  /**
   * Computed, so the list is built again only when a signal read by themeChoiceDisplay changes.
   */
  readonly #displays = computed(() => this.choices.map(themeChoiceDisplay));

  /** What to show for each choice, in the language in force. */
  get displays(): readonly ThemeChoiceDisplay[] {
    return this.#displays.value;
  }

  isThemeChoiceSelected(position: number): boolean {
    const { preset, colorScheme } = this.choices[position]!;
    const inForce = this.#theme.preset.value;
    // A choice without a preset counts only while no preset is in force, even if its scheme equals
    // the stored one. So a preset and a plain scheme are never both selected.
    return preset ? preset === inForce : inForce === null && colorScheme === this.#theme.colorScheme.value;
  }

  async selectThemeChoice(position: number): Promise<void> {
    const { preset, colorScheme } = this.choices[position]!;
    // Must come before applyTheme, which reads the finished theme and publishes it.
    if (preset) this.#theme.setBrandPreset(preset);
    await this.applyTheme({ colorScheme });
  }

  /** What is left out stays. Ends when the choice is on the disk. */
  async applyTheme({ isDark, colorScheme = null }: ThemeChange): Promise<void> {
    this.#theme.setColorScheme(colorScheme);
    // Compared with undefined, because false is a real request for the light look.
    if (isDark !== undefined) this.#theme.setDarkMode(isDark);
    // Read after both setters, so the published scheme contains both changes.
    const theme = this.#theme.currentTheme();
    log(`themeData: ${theme.colorScheme.brightness}, primary ${theme.colorScheme.primary}`);
    currentColorScheme.value = theme.colorScheme;
    await this.#box.flush();
  }

  changeLanguage(locale: AppLocale | null): void {
    // Null and the language in force end here, which keeps the cached titles. `peek` reads the
    // locale without subscribing the caller.
    if (locale === null || locale === this.#theme.locale.peek()) return;
    // Its titles are in the old language.
    this.#state.titleItemCache.clear();
    void this.#box.set(languageChangedKey, true);
    // Last, so that whatever redraws for the new language finds the title cache already empty.
    this.#theme.setAppLocale(locale);
  }
}
