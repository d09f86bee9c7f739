import type { ComponentChildren } from "preact";
import { findOrNull } from "../../services/registry.ts";

/** What lies over a film is dark, also when the application is light. */
export function DarkColors({ children }: { readonly children: ComponentChildren }) {
  return <div style={{ ...darkColors(), display: "contents" }}>{children}</div>;
}

export function darkColors(): Readonly<Record<`--${string}`, string>> {
  return findOrNull("themeService")?.currentThemePair().dark.properties ?? {};
}
