import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable, Writable } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { browserFault } from "./browser_fault.ts";
import { Devtools } from "./devtools.ts";
import { sandboxOptions } from "./find_browser.ts";

const startMs = 20_000;
const endMs = 3000;
const largestScale = 2;

const options = [
  "--headless",
  "--remote-debugging-pipe",
  "--no-startup-window",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-extensions",
  "--disable-sync",
  "--mute-audio",
  // Pictures of a page are never sharper than this; each view asks for what it can show.
  `--force-device-scale-factor=${largestScale}`,
  // A remote control's press on a picture of the page comes too late to count for the page's video.
  "--autoplay-policy=no-user-gesture-required",
  "--password-store=basic",
  "--use-mock-keychain",
];

export interface BrowserProcess {
  readonly devtools: Devtools;
  /** What the browser calls itself to servers, without a word on being unseen. */
  readonly userAgent: string;
  readonly hasEnded: boolean;
  close(): Promise<void>;
}

/** Ends by itself, too, when this process is gone and its pipes with it. */
export async function startBrowser(path: string, profileFolder: string, onEnd: () => void): Promise<BrowserProcess> {
  const child = spawn(path, [...options, ...sandboxOptions, `--user-data-dir=${profileFolder}`], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    detached: process.platform !== "win32",
    windowsHide: true,
  });
  const output = child.stdio[4] as Readable;
  const devtools = new Devtools(child.stdio[3] as Writable, output);
  let hasEnded = false;
  const end = () => {
    if (hasEnded) return;
    hasEnded = true;
    devtools.end(browserFault("browser_failed", "The browser has ended"));
    kill(child);
    onEnd();
  };
  child.once("exit", end);
  child.once("error", end);
  output.once("close", end);

  const close = async () => {
    if (hasEnded) return;
    const exit = once(child, "exit");
    devtools.call("Browser.close").catch(() => {});
    await Promise.race([exit, delay(endMs, null, { ref: false })]);
    end();
  };
  try {
    const late = delay(startMs, null, { ref: false }).then(() => {
      throw new Error("The browser doesn't answer");
    });
    const version = await Promise.race([devtools.call<{ userAgent: string }>("Browser.getVersion"), late]);
    await Promise.all([
      devtools.call("Browser.setDownloadBehavior", { behavior: "deny" }),
      // Grants nothing and refuses everything else.
      devtools.call("Browser.grantPermissions", { permissions: [] }),
    ]);
    const userAgent = version.userAgent.replace("Headless", "");
    return {
      devtools,
      userAgent,
      close,
      get hasEnded() {
        return hasEnded;
      },
    };
  } catch {
    await close();
    throw browserFault("browser_failed", "The browser on this device doesn't start");
  }
}

/** With everything that it has started. */
function kill(child: ChildProcess): void {
  try {
    if (child.pid === undefined) return;
    if (process.platform === "win32") child.kill();
    else process.kill(-child.pid, "SIGKILL");
  } catch {
    // Nothing is left of it.
  }
}
