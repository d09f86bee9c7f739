import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { folderForBrowser } from "../browser/browser_folder.ts";
import { findBrowser, sandboxOptions } from "../browser/find_browser.ts";
import { chooseRenderer, forgetWindow } from "../channels/window_renderer.ts";
import { launch } from "../launched_program.ts";
import { visibleOpeningPage, writeOpeningPage } from "../server/opening_page.ts";
import { hasScreen, openWithSystem } from "../system_opener.ts";

/** A browser that ends with an error later than this has been used. */
const startMs = 10_000;

export interface WindowOptions {
  readonly dataFolder: string;
  /** Empty: the first one found. */
  readonly browserPath: string;
  readonly isTv: boolean;
  log(line: string): void;
}

/**
 * Opens the application in a window of its own, or in the user's browser when there is no Chromium, Chrome or Edge that
 * starts. Where that fails, the printed address is there to be used. The answered function closes an own window.
 */
export async function openWindow(address: string, options: WindowOptions): Promise<() => void> {
  if (!hasScreen()) return () => {};
  const { dataFolder, browserPath, isTv, log } = options;
  const openElsewhere = async () => {
    await forgetWindow(dataFolder);
    const page = visibleOpeningPage(Number(new URL(address).port || 80));
    return openWithSystem(await writeOpeningPage(page, address), startMs);
  };
  const browser = findBrowser(browserPath);
  if (!browser) return openForUser(openElsewhere, log);
  const renderer = await chooseRenderer(dataFolder, log);
  const folder = folderForBrowser(browser, join(dataFolder, "host"));
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const page = await writeOpeningPage(join(folder, "open.html"), address);
  const look = [...(isTv ? ["--start-fullscreen"] : []), ...(renderer === "software" ? ["--disable-gpu"] : [])];
  return openOwnWindow(browser, page, join(dataFolder, "window"), look, () => openForUser(openElsewhere, log));
}

/** Shows an address that needs no secret. The answered function closes an own window. */
export function openPage(address: string, profile: string, { browserPath, log }: PageOptions): () => void {
  if (!hasScreen()) return () => {};
  const openElsewhere = () => openForUser(() => openWithSystem(address, startMs), log);
  const browser = findBrowser(browserPath);
  return browser ? openOwnWindow(browser, address, profile, [], openElsewhere) : openElsewhere();
}

type PageOptions = Pick<WindowOptions, "browserPath" | "log">;

function openOwnWindow(
  browser: string,
  page: string,
  profile: string,
  look: readonly string[],
  openElsewhere: () => void,
): () => void {
  const options = [
    `--app=${page}`,
    `--user-data-dir=${folderForBrowser(browser, profile)}`,
    "--no-first-run",
    "--no-default-browser-check",
    "--autoplay-policy=no-user-gesture-required",
    ...sandboxOptions,
    ...(process.env.DISPLAY || !process.env.WAYLAND_DISPLAY ? [] : ["--ozone-platform=wayland"]),
    ...look,
  ];
  const { hasFailed, close } = launch(browser, options, startMs);
  void hasFailed.then((failed) => failed && openElsewhere());
  return close;
}

/** In a window that isn't the application's to close. */
function openForUser(open: () => Promise<boolean>, log: (line: string) => void): () => void {
  const opening = open().catch(() => false);
  void opening.then((isOpen) => isOpen || log("No browser could be opened. Open the address above by hand."));
  return () => {};
}
