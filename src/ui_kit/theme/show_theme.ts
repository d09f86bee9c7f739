import { effect } from "@preact/signals";
import { type AppTheme, buildPresetTheme } from "./app_theme.ts";
import { buildStandaloneScheme } from "./library_schemes.ts";
import type { ThemeService } from "./theme_service.ts";

/** Gives the document the theme's colours, all in one frame. */
function showTheme(theme: AppTheme): void {
  const root = document.documentElement;
  root.dataset.switching = "";
  for (const [name, value] of Object.entries(theme.properties)) root.style.setProperty(name, value);
  root.style.colorScheme = theme.colorScheme.brightness;
  root.dataset.brightness = theme.colorScheme.brightness;
  document.querySelector<HTMLMetaElement>("meta[name=theme-color]")?.setAttribute("content", theme.colorScheme.surface);
  // Transitions would let each control change its colour at a pace of its own.
  requestAnimationFrame(() => requestAnimationFrame(() => delete root.dataset.switching));
}

/** Gives a document without a theme one, for a screen that stands in place of the application. */
export function showStandaloneTheme(): void {
  if (!document.documentElement.dataset.brightness) showTheme(buildPresetTheme(buildStandaloneScheme()));
}

/** Keeps the document's colours and language those of the service, until the answered function is called. */
export function followAppearance(service: ThemeService): () => void {
  const stopTheme = effect(() => showTheme(service.currentTheme()));
  const stopLanguage = effect(() => {
    document.documentElement.lang = service.strings.value.languageCode;
  });
  return () => {
    stopTheme();
    stopLanguage();
  };
}
