import { readdirSync, readFileSync } from "node:fs";
import { join, relative } from "node:path";
import { type Zippable, zipSync } from "fflate";

/** Far above every version that an installed application can have. */
export const offeredVersion = "90.0.0";

const application = join(import.meta.dirname, "../..");
const folders = ["host", "sample", "src", "vendor"];
const files = ["package-lock.json", "tsconfig.json", "vite.config.ts"];
/** The same bytes each time. */
const options = { mtime: new Date(2026, 0, 1) };

let made: Buffer | null = null;

/** This application itself under a higher version, so that it can really be installed and started. */
export function updatePackage(): Buffer {
  made ??= makePackage();
  return made;
}

function makePackage(): Buffer {
  const inFolders = folders.flatMap((folder) =>
    readdirSync(join(application, folder), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
      .map((entry) => relative(application, join(entry.parentPath, entry.name)).replaceAll("\\", "/")),
  );
  const names = [...files, ...inFolders].sort();
  const content: Zippable = Object.fromEntries(names.map((name) => [name, readFileSync(join(application, name))]));
  const about = JSON.parse(readFileSync(join(application, "package.json"), "utf8"));
  content["package.json"] = Buffer.from(JSON.stringify({ ...about, version: offeredVersion }, null, 2));
  return Buffer.from(zipSync(content, options));
}
