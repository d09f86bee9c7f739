/*
 * Runs the search for the download folder in a temporary home folder, with a user-dirs.dirs file
 * written anew for each case. Expected is the folder named there, or Downloads when that name
 * can't be used or earlier downloads already lie in Downloads.
 */
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { usualDownloadFolder } from "./download_folder.ts";

let home: string;

beforeEach(async () => {
  // The temporary folder may itself be reached through a link, while the tested function gives
  // real paths.
  home = await realpath(await mkdtemp(join(tmpdir(), "lumora-home-")));
  vi.stubEnv("HOME", home);
  vi.stubEnv("XDG_CONFIG_HOME", "");
  await mkdir(join(home, ".config"));
  await symlink(home, join(home, "link"));
});

afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(home, { recursive: true });
});

const named = (path: string) =>
  writeFile(join(home, ".config/user-dirs.dirs"), `# Folders\nXDG_DOWNLOAD_DIR="${path}"\n`);

test.skipIf(process.platform !== "linux")(
  "downloads go where the desktop has them, and never open the home folder",
  async () => {
    // The link and .. lead to the home folder or above it, which would open all of it. Below gone
    // nothing is made, as only the last folder may be missing.
    const cases = {
      "$HOME/Descargas": "Descargas",
      "$HOME/Mis \\$ descargas": "Mis $ descargas",
      [`${home}/.config/Bajadas`]: ".config/Bajadas",
      $HOME: "Downloads",
      "$HOME/": "Downloads",
      "$HOME/link": "Downloads",
      "$HOME/..": "Downloads",
      "/": "Downloads",
      "$HOME/gone/Descargas": "Downloads",
      Descargas: "Downloads",
      "": "Downloads",
    };
    expect(usualDownloadFolder()).toBe(join(home, "Downloads"));
    for (const [path, folder] of Object.entries(cases)) {
      await named(path);
      expect(usualDownloadFolder(), path).toBe(join(home, folder));
    }
  },
);

test.skipIf(process.platform !== "linux")("earlier downloads keep their folder", async () => {
  await named("$HOME/Descargas");
  // Something has to lie in downloads_Lumora: an empty folder wouldn't hold the downloads back.
  await mkdir(join(home, "Downloads/downloads_Lumora/torrent_Film"), { recursive: true });
  expect(usualDownloadFolder()).toBe(join(home, "Downloads"));
});
