import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { readPackageFacts, versionCodeOf } from "../package_facts.ts";

/** Holds a folder for each version, named by the digest of its package, and in "next" the name of the last one. */
export function versionsFolder(dataDir: string): string {
  return join(dataDir, "versions");
}

export function isVersionName(name: string): boolean {
  return /^[0-9a-f]{16}$/.test(name);
}

/** The folder of the version that was installed last, or null when it is no newer than the running one. */
export async function installedVersion(dataDir: string): Promise<string | null> {
  try {
    const name = await readFile(join(versionsFolder(dataDir), "next"), "utf8");
    if (!isVersionName(name)) return null;
    const folder = join(versionsFolder(dataDir), name);
    const { version } = JSON.parse(await readFile(join(folder, "package.json"), "utf8"));
    return versionCodeOf(String(version)) > readPackageFacts().versionCode ? folder : null;
  } catch {
    return null;
  }
}
