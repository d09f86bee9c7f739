/*
 * Tries makeDataFolder on real folders: which ones it accepts, what it does to their rights, and
 * that it leaves a refused one untouched. Each test has a temporary folder of its own, to which
 * the variables for the usual location point as well, so the user's own data stays out of it.
 */
import { chmod, mkdir, mkdtemp, readdir, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultDataFolder } from "../settings.ts";
import { makeDataFolder } from "./data_folder.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-data-"));
  for (const name of ["XDG_DATA_HOME", "LOCALAPPDATA", "HOME"]) vi.stubEnv(name, folder);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

/**
 * With no files it doesn't even create `path`, so "a new folder" really is missing at first.
 */
async function filled(path: string, files: readonly string[]): Promise<void> {
  for (const file of files) {
    await mkdir(dirname(join(path, file)), { recursive: true });
    await writeFile(join(path, file), "");
  }
}

test.each<{ what: string; files?: string[]; path?: () => string }>([
  { what: "a new folder" },
  { what: "one with settings alone", files: ["settings.json", ".settings.json.swp", ".DS_Store"] },
  { what: "one in use", files: ["host/lock", "preferences.json"] },
  { what: "one in use whose lock was removed", files: ["host/secret", "preferences.json"] },
  { what: "the usual one, whatever it holds", files: ["preferences.json"], path: defaultDataFolder },
])("$what becomes a data folder, and stays one", async ({ files = [], path = () => join(folder, "data") }) => {
  await filled(path(), files);
  makeDataFolder(path());
  // Its start was cut short
  await filled(path(), ["sample/port"]);
  // "sample" alone would make the folder count as foreign; it passes because the first call left
  // host/lock.
  makeDataFolder(path());
});

test.skipIf(process.platform === "win32")(
  "one that was made by hand is closed to other users, until its user lets them in",
  async () => {
    const data = join(folder, "data");
    await filled(data, ["settings.json"]);
    // Keeps the bits of group and others: 0o755 gives 0o055, 0o700 gives 0.
    const rightsOfOthers = async () => (await stat(data)).mode & 0o077;
    await chmod(data, 0o755);
    makeDataFolder(data);
    expect(await rightsOfOthers()).toBe(0);
    await chmod(data, 0o755);
    // The folder is marked by now, so its rights are no longer changed.
    makeDataFolder(data);
    expect(await rightsOfOthers()).toBe(0o055);
  },
);

test("a folder with other things is left as it is", async () => {
  await filled(folder, ["pictures/beach.jpg", "settings.json"]);
  expect(() => makeDataFolder(folder)).toThrow(`npm start -- --data "${join(folder, "Lumora")}"`);
  // No "host" folder either: a refused folder isn't marked, or the next start would accept it.
  expect((await readdir(folder, { recursive: true })).sort()).toEqual([
    "pictures",
    join("pictures", "beach.jpg"),
    "settings.json",
  ]);
});
