import type { ComponentChildren } from "preact";
import { findOrNull } from "../../services/registry.ts";

/** What lies over a film is dark, also when the application is light. */
export function DarkColors({ children }: { readonly children: ComponentChildren }) {
  const colors = findOrNull("themeService")?.currentThemePair().dark.properties;
  return <div style={{ ...colors, display: "contents" }}>{children}</div>;
}
