import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

const names = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "microsoft-edge-stable",
];

function usualPlaces(): string[] {
  if (process.platform === "darwin") {
    const applications = ["Google Chrome", "Chromium", "Microsoft Edge"];
    return applications.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`);
  }
  if (process.platform !== "win32") return [];
  const { ProgramFiles, "ProgramFiles(x86)": olderProgramFiles, LOCALAPPDATA } = process.env;
  return [ProgramFiles, olderProgramFiles, LOCALAPPDATA]
    .filter((folder) => folder !== undefined)
    .flatMap((folder) => [
      join(folder, "Google", "Chrome", "Application", "chrome.exe"),
      join(folder, "Chromium", "Application", "chrome.exe"),
      join(folder, "Microsoft", "Edge", "Application", "msedge.exe"),
    ]);
}

/** The browser's own sandbox refuses to work for root. */
export const sandboxOptions = process.platform === "linux" && process.getuid?.() === 0 ? ["--no-sandbox"] : [];

/** Chromium, Chrome or Edge: the given one, else the first on the path, else one in its usual place. */
export function findBrowser(ownPath: string): string | null {
  if (ownPath) return isProgram(ownPath) ? ownPath : null;
  // Some systems have a mere script on the path that starts the snap, whose folder isn't on every path.
  const snaps = process.platform === "linux" ? ["/snap/bin"] : [];
  const folders = [...(process.env.PATH ?? "").split(delimiter).filter(Boolean), ...snaps];
  const places = [...names.flatMap((name) => folders.map((folder) => join(folder, name))), ...usualPlaces()];
  return places.find(isProgram) ?? null;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
