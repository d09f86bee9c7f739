import { readFileSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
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
  const [major = 0, minor = 0, patch = 0] = version.split(/[.+-]/).map(Number);
  return major * 10_000 + minor * 100 + patch || 0;
}

interface LockedPackage {
  readonly version?: string;
  readonly license?: string;
  readonly dev?: boolean;
  readonly link?: boolean;
}

/** The installed packages that the application is made of, by name; not those that only build or test it. */
export async function readLicences() {
  const modules = join(applicationFolder, "node_modules");
  const lock = JSON.parse(await readFile(join(modules, ".package-lock.json"), "utf8")) as {
    packages: Record<string, LockedPackage>;
  };
  const installed = Object.entries(lock.packages).filter(([path, entry]) => {
    return path.startsWith("node_modules/") && !entry.dev && !entry.link;
  });
  const licences = await Promise.all(
    installed.map(async ([path, entry]) => ({
      name: path.slice(path.lastIndexOf("node_modules/") + "node_modules/".length),
      version: entry.version ?? "",
      licence: entry.license ?? "",
      text: await readLicenceText(join(applicationFolder, path)),
    })),
  );
  return licences.sort((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0));
}

async function readLicenceText(folder: string): Promise<string> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => /^(licen[cs]e|copying|notice)/i.test(name));
  const texts = await Promise.all(names.sort().map((name) => readFile(join(folder, name), "utf8").catch(() => "")));
  return texts.filter((text) => text !== "").join("\n\n");
}
