import type { ComponentChildren } from "preact";
import { findOrNull } from "../../services/registry.ts";

/** What lies over a film is dark, also when the application is light. */
export function DarkColors({ children }: { readonly children: ComponentChildren }) {
  return <div style={{ ...darkColors(), display: "contents" }}>{children}</div>;
}

function darkColors(): Readonly<Record<`--${string}`, string>> {
  return findOrNull("themeService")?.currentThemePair().dark.properties ?? {};
}

/** For a dialog over a film, as calm as the panels. */
export function dialogColors(): Readonly<Record<`--${string}`, string>> {
  return {
    ...darkColors(),
    "--color-surface-container": "rgb(20 20 26)",
    "--color-surface-container-low": "rgb(38 38 47)",
    "--color-surface-container-high": "rgb(30 30 38)",
    "--color-surface-container-highest": "rgb(54 54 65)",
    "--color-on-surface": "#fff",
    "--rgb-on-surface": "255 255 255",
    "--color-outline-variant": "rgb(255 255 255 / 0.16)",
    "--text-muted": "rgb(255 255 255 / 0.72)",
  };
}
