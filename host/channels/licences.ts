import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { applicationFolder } from "./package_facts.ts";

interface LockedPackage {
  readonly version?: string;
  readonly license?: string;
  readonly dev?: boolean;
  readonly link?: boolean;
}

/** One for each system. It names the licence of the thin layer around FFmpeg only. */
const mediaLibrary = "@seydx/node-av-";
const mediaLibraryLicence = {
  licence: "GPL-3.0-or-later",
  text: `This file contains FFmpeg, built with x264 and x265, and as a whole is under the GNU General Public License, version 3 or later: https://www.gnu.org/licenses/gpl-3.0.txt

It also contains the Fraunhofer FDK AAC Codec Library for Android, which has a licence of its own: https://spdx.org/licenses/FDK-AAC.html

FFmpeg and its source code: https://ffmpeg.org

The layer around it is under the MIT License: https://spdx.org/licenses/MIT.html`,
};

/** Copied into the application, so it isn't among the installed packages. */
const flags = { name: "country-flag-icons", version: "1.6.20", licence: "MIT" };
const flagLicence = join(applicationFolder, "src/public/assets/svgs/flags/LICENSE");

/** The packages that the application is made of, by name; not those that only build or test it. */
export async function readLicences() {
  const modules = join(applicationFolder, "node_modules");
  const lock = JSON.parse(await readFile(join(modules, ".package-lock.json"), "utf8")) as {
    packages: Record<string, LockedPackage>;
  };
  const installed = Object.entries(lock.packages).filter(([path, entry]) => {
    return path.startsWith("node_modules/") && !entry.dev && !entry.link;
  });
  const licences = await Promise.all(
    installed.map(async ([path, { version = "", license: licence = "" }]) => {
      const name = path.slice(path.lastIndexOf("node_modules/") + "node_modules/".length);
      if (name.startsWith(mediaLibrary)) return { name, version, ...mediaLibraryLicence };
      return { name, version, licence, text: await readLicenceText(join(applicationFolder, path), licence) };
    }),
  );
  licences.push({ ...flags, text: await readFile(flagLicence, "utf8") });
  return licences.sort((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0));
}

/** What the package says of its licence; where it says nothing, its name and where its text stands. */
async function readLicenceText(folder: string, licence: string): Promise<string> {
  const names = (await readdir(folder).catch(() => [])).sort();
  const read = (wanted: RegExp) =>
    Promise.all(names.filter((name) => wanted.test(name)).map((name) => readFile(join(folder, name), "utf8")));
  const texts = await read(/^(un)?licen[cs]e|^copying|^notice/i);
  if (texts.length > 0) return texts.join("\n\n");
  const sections = (await read(/^readme/i)).map(licenceSection);
  return [...sections, addressOf(licence)].filter(Boolean).join("\n\n");
}

/** Empty where it only names the licence, as the address does anyway. */
function licenceSection(readme: string): string {
  const section = readme.split(/^#+ */m).find((part) => /^licen[cs](e|ing)\b/i.test(part)) ?? "";
  const text = section.slice(section.indexOf("\n")).trim();
  return text.includes("\n") ? text : "";
}

function addressOf(licence: string): string {
  return /^[\w.+-]+$/.test(licence) ? `${licence}: https://spdx.org/licenses/${licence}.html` : licence;
}
