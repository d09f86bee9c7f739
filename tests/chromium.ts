import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "microsoft-edge"];
const usualPlaces = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
];

/** The browser that `LUMORA_BROWSER_PATH` names, else the first on the path. */
export function findChromium(): string | null {
  const own = process.env.LUMORA_BROWSER_PATH;
  if (own) return own;
  const folders = (process.env.PATH ?? "").split(delimiter);
  const places = [...names.flatMap((name) => folders.map((folder) => join(folder, name))), ...usualPlaces];
  return places.find(isProgram) ?? null;
}

/** Brings Chromium where that is possible without asking anybody. */
export function provideChromium(): string {
  if (!findChromium() && process.getuid?.() === 0 && existsSync("/etc/debian_version")) {
    console.log("Installing Chromium for the browser tests…");
    const environment = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
    for (const command of [["update"], ["install", "-y", "--no-install-recommends", "chromium"]]) {
      spawnSync("apt-get", ["-qq", ...command], { stdio: ["ignore", "ignore", "inherit"], env: environment });
    }
  }
  const found = findChromium();
  if (!found) {
    throw new Error("The browser tests need Chromium, Chrome or Edge: install one, or name it in LUMORA_BROWSER_PATH.");
  }
  return found;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
