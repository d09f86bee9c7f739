import { createHash } from "node:crypto";
import { realpathSync } from "node:fs";
import { homedir } from "node:os";
import { basename, dirname, join } from "node:path";

/**
 * The folder to use in place of this one for what a browser reads and writes. A browser packed as a snap sees no hidden
 * folder of the home folder, and without a word takes its user's own profile for one that it can't reach. So it gets a
 * folder among the snap's data, beside that profile and never around it: who asks may empty the folder.
 */
export function folderForBrowser(browser: string, folder: string): string {
  if (process.platform !== "linux" || basename(realpathSync(browser)) !== "snap") return folder;
  const [snap] = basename(browser).split(".");
  const owner = createHash("sha256").update(dirname(folder)).digest("hex").slice(0, 12);
  return join(homedir(), "snap", snap!, "common", "lumora", owner, basename(folder));
}
