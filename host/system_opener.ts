import { launch } from "./launched_program.ts";

const openers: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer.exe" };

export function hasScreen(): boolean {
  return process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** Opens an address or a folder in whatever the user has for it. False when that fails within the time. */
export async function openWithSystem(target: string, patienceMs: number): Promise<boolean> {
  if (!hasScreen()) return false;
  const { hasFailed } = launch(openers[process.platform] ?? "xdg-open", [target], patienceMs);
  // The Windows program ends with an error also when it opened.
  return process.platform === "win32" || !(await hasFailed);
}
