/*
 * Restores the saved look: reads three keys from the persistent box together, hands them to the
 * theme service and then publishes the colour scheme that results. The box and the service must be
 * registered before. A saved value of the wrong type counts as none.
 */
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { colorSchemeByName, currentColorScheme, marquee, presetById } from "../../ui_kit/index.ts";

const presetPrefix = "brand:";

/** The saved language, theme and dark mode. */
export async function loadAppearance(): Promise<void> {
  const box = find("persistentBox");
  const theme = find("themeService");
  const [language, choice, isDark] = await Promise.all(
    ["localeLanguageCode", "appThemeChoice", "isDarkThemeMode"].map((key) => box.get(key)),
  );
  theme.setAppLocale(typeof language === "string" ? language : platform().device.locale, false);
  theme.restoreChoice(themeOfChoice(choice));
  theme.setDarkMode(typeof isDark === "boolean" ? isDark : true);
  currentColorScheme.value = theme.currentTheme().colorScheme;
}

/** A choice that nothing answers to any more gives the standard preset. */
function themeOfChoice(choice: unknown) {
  if (typeof choice !== "string") return marquee;
  const preset = choice.startsWith(presetPrefix) ? presetById(choice.slice(presetPrefix.length)) : null;
  // A scheme's own name wins over a preset. With "brand:x", the whole text is tried as a scheme
  // name first, then "x" as a preset's id.
  return colorSchemeByName(choice) ?? preset ?? marquee;
}
