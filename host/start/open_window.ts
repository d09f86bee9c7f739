import { spawn } from "node:child_process";
import { join } from "node:path";
import { findBrowser, sandboxOptions } from "../browser/find_browser.ts";
import { chooseRenderer, forgetWindow } from "../channels/window_renderer.ts";
import { visibleOpeningPage, writeOpeningPage } from "../server/opening_page.ts";
import { systemOpener } from "../system_opener.ts";

export interface WindowOptions {
  readonly dataFolder: string;
  /** Empty: the first one found. */
  readonly browserPath: string;
  readonly isTv: boolean;
  log(line: string): void;
}

/**
 * Opens the application in a window of its own, or in the user's browser when there is no Chromium, Chrome or Edge.
 * Where that fails, the printed address is there to be used. The answered function closes an own window.
 */
export async function openWindow(address: string, options: WindowOptions): Promise<() => void> {
  const opener = systemOpener();
  if (!opener) return () => {};
  const { dataFolder, browserPath, isTv, log } = options;
  const browser = findBrowser(browserPath);
  if (!browser) {
    await forgetWindow(dataFolder);
    const page = visibleOpeningPage(Number(new URL(address).port || 80));
    launch(opener, [await writeOpeningPage(page, address)]);
    return () => {};
  }
  const renderer = await chooseRenderer(dataFolder, log);
  const page = await writeOpeningPage(join(dataFolder, "host", "open.html"), address);
  return launch(browser, [
    `--app=${page}`,
    `--user-data-dir=${join(dataFolder, "window")}`,
    ...windowOptions,
    ...(isTv ? ["--start-fullscreen"] : []),
    ...(renderer === "software" ? ["--disable-gpu"] : []),
  ]);
}

/** Shows an address that needs no secret. The answered function closes an own window. */
export function openPage(address: string, profile: string, browserPath: string): () => void {
  const opener = systemOpener();
  if (!opener) return () => {};
  const browser = findBrowser(browserPath);
  if (browser) return launch(browser, [`--app=${address}`, `--user-data-dir=${profile}`, ...windowOptions]);
  launch(opener, [address]);
  return () => {};
}

const windowOptions = [
  "--no-first-run",
  "--no-default-browser-check",
  "--autoplay-policy=no-user-gesture-required",
  ...sandboxOptions,
];

function launch(program: string, options: string[]): () => void {
  const child = spawn(program, options, { stdio: "ignore", detached: true });
  child.on("error", () => {});
  child.unref();
  return () => void child.kill();
}
