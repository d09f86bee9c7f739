import { rmSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { replaceFile } from "../storage/replace_file.ts";

/**
 * Writes a page that leads on to the address, and gives its own. Other users of this machine can read a browser's command
 * line, but not this file.
 */
export async function writeOpeningPage(path: string, address: string): Promise<string> {
  await replaceFile(path, `<!doctype html><title>Lumora</title><meta http-equiv="refresh" content="0;url=${address}">`);
  return pathToFileURL(path).href;
}

/** For browsers that are shut off from hidden folders, as some systems pack them. It is removed once it has served. */
export function visibleOpeningPage(port: number): string {
  return join(homedir(), `lumora-${port}.html`);
}

export function removeOpeningPage(port: number): void {
  rmSync(visibleOpeningPage(port), { force: true });
}
