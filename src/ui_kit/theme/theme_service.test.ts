/*
 * Runs the real theme service against a storage box that only notes what is written to it. One
 * test follows a series of choices and checks what is stored and which theme results; the other
 * follows the language from the device's to the chosen one. Registry and platform are shared by
 * the whole module, so they are cleared after each test.
 */
import { effect } from "@preact/signals";
import { afterEach, expect, test } from "vitest";
import type { PersistentBox } from "../../core_bridge/index.ts";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { put, removeAll } from "../../services/registry.ts";
import { pick } from "../texts/app_localizations.ts";
import { formatDate } from "../texts/dates.ts";
import { colorSchemeByName } from "./library_schemes.ts";
import { marquee, presetById } from "./presets.ts";
import { ThemeService } from "./theme_service.ts";

/**
 * The box has to be registered first, because the service looks it up while it is being
 * constructed.
 */
function createService() {
  const written: unknown[][] = [];
  put("persistentBox", { set: async (...entry: unknown[]) => written.push(entry) } as unknown as PersistentBox);
  return { theme: put("themeService", new ThemeService()), written };
}

afterEach(() => {
  removeAll();
  setPlatform(null);
});

test("each choice of a look is stored once and comes into force", () => {
  const { theme, written } = createService();
  const sky = colorSchemeByName("sky")!;
  // Already in force from the start, so it leaves no entry in the list below.
  theme.setBrandPreset(marquee);
  theme.setBrandPreset(presetById("ocean")!);
  theme.setColorScheme(null);
  theme.setColorScheme(sky);
  theme.setColorScheme(sky);
  expect([theme.preset.value, theme.currentBrandPreset().id]).toEqual([null, "marquee"]);
  // Kept to show later that coming back to this scheme yields the same pair and not a new one.
  const pair = theme.currentThemePair();
  theme.setBrandPreset(presetById("ocean")!);
  theme.setDarkMode(false);
  expect(written).toEqual([
    ["appThemeChoice", "brand:ocean"],
    ["appThemeChoice", "sky"],
    ["appThemeChoice", "brand:ocean"],
    ["isDarkThemeMode", false],
  ]);
  // The same object, not an equal one: the theme carries the preset's own scheme.
  expect(theme.currentTheme().colorScheme).toBe(presetById("ocean")!.lightScheme);
  theme.restoreChoice(sky);
  expect(theme.currentThemePair()).toBe(pair);
});

test("texts follow the device's language until there is a service, and then the chosen one at once", () => {
  setPlatform({ device: { locale: "es-MX" } } as unknown as Platform);
  expect(pick("Hola", "Hello")).toBe("Hola");
  const { theme, written } = createService();
  const shown: string[] = [];
  // The effect runs at once and notes "Hello": a new service starts in English, although the
  // device speaks Spanish. Each later entry shows that the text followed the change by itself.
  const stop = effect(() => void shown.push(pick("Hola", "Hello")));
  theme.setAppLocale("es-AR");
  expect(formatDate(new Date(2024, 2, 5), "dd MMMM yyyy")).toBe("05 marzo 2024");
  // French has no texts here and resolves to English. The false keeps it out of storage, so "es",
  // resolved from "es-AR", stays the only entry.
  theme.setAppLocale("fr", false);
  stop();
  expect(shown).toEqual(["Hello", "Hola", "Hello"]);
  expect(formatDate(new Date(2024, 2, 5), "dd/MM/yyyy")).toBe("05/03/2024");
  expect(written).toEqual([["localeLanguageCode", "es"]]);
});
