/*
 * Finds the browser that the tests run in, or throws. As root on a Debian system without one, it
 * first tries to install Chromium through apt-get.
 */
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { findBrowser } from "../host/browser/index.ts";

/** Brings Chromium where that is possible without asking anybody. */
export function provideChromium(): string {
  const find = () => findBrowser(process.env.LUMORA_BROWSER_PATH ?? "");
  if (!find() && process.getuid?.() === 0 && existsSync("/etc/debian_version")) {
    console.log("Installing Chromium for the browser tests…");
    const environment = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
    for (const command of [["update"], ["install", "-y", "--no-install-recommends", "chromium"]]) {
      spawnSync("apt-get", ["-qq", ...command], { stdio: ["ignore", "ignore", "inherit"], env: environment });
    }
  }
  // The results of apt-get are not looked at; this second search alone decides whether there is a
  // browser.
  const found = find();
  if (!found) {
    throw new Error("The browser tests need Chromium, Chrome or Edge: install one, or name it in LUMORA_BROWSER_PATH.");
  }
  return found;
}
