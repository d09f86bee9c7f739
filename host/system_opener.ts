const openers: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer.exe" };

/** The system's program that opens an address or a folder in whatever the user has for it; null without a screen. */
export function systemOpener(): string | null {
  const hasScreen = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  return hasScreen ? (openers[process.platform] ?? "xdg-open") : null;
}
