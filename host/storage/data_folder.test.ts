import { mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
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
  makeDataFolder(path());
});

test("a folder with other things is left as it is", async () => {
  await filled(folder, ["pictures/beach.jpg", "settings.json"]);
  expect(() => makeDataFolder(folder)).toThrow(`npm start -- --data "${join(folder, "Lumora")}"`);
  expect((await readdir(folder, { recursive: true })).sort()).toEqual([
    "pictures",
    join("pictures", "beach.jpg"),
    "settings.json",
  ]);
});
