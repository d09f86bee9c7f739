/*
 * Reads the application's version from its `package.json` and answers it together with fixed names
 * and a number made from it.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

/** Where the running application lies. */
export const applicationFolder = fileURLToPath(new URL("../../", import.meta.url));

export function readPackageFacts() {
  const { version } = JSON.parse(readFileSync(join(applicationFolder, "package.json"), "utf8")) as { version: string };
  return {
    versionName: version,
    versionCode: versionCodeOf(version),
    packageName: "com.velt.lumora",
    displayName: "Lumora",
  };
}

/** 1.2.3 is 10203. */
export function versionCodeOf(version: string): number {
  // Suffixes don't count: 1.2.3-beta is 10203 too. A missing part is 0, and a part that is no
  // number makes the whole result 0. Minor and patch have two digits each.
  const [major = 0, minor = 0, patch = 0] = version.split(/[.+-]/).map(Number);
  return major * 10_000 + minor * 100 + patch || 0;
}
