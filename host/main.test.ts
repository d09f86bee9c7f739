/*
 * Starts a host on a data folder full of leftovers and damaged files, then checks what was
 * removed, what stayed and that the key outlives a restart. The first host has to be closed before
 * the second can take the folder.
 */
import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { startHost } from "./main.ts";
import { readSettings } from "./settings.ts";

test("what a full disk or a kill left in the data folder is not in the way, and goes", async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), "lumora-host-"));
  // `report.2023-2024.new` ends in the same pattern as `preferences.json.7-1.new` right beside it,
  // yet has to stay.
  const kept = [join("support", "notes.new"), "report.2023-2024.new", join("Photos", "report.2023-2024.new")];
  const left = ["preferences.json.7-1.new", "support/a/log.7-12.new", "versions/0123456789abcdef.7-3.new/package.json"];
  const files = { "host/secret": "", "host/lock": "no lock".repeat(1000) };
  for (const path of [...kept, ...left, ...Object.keys(files)]) {
    await mkdir(dirname(join(dataFolder, path)), { recursive: true });
    // `??` keeps the empty text meant for `host/secret`, where `||` would write "content".
    await writeFile(join(dataFolder, path), files[path as keyof typeof files] ?? "content");
  }
  // A cleanup that followed this link out of `support` would delete the report in `Photos`.
  await symlink(join(dataFolder, "Photos"), join(dataFolder, "support", "photos"), "junction");
  const settings = readSettings({ downloadFolder: join(dataFolder, "downloads") });
  const start = () => startHost({ dataFolder, port: 0, settings, log: () => {} });

  const first = await start();
  const keyOf = ({ address }: typeof first) => new URL(address).searchParams.get("key");
  expect(keyOf(first)).toMatch(/^[\w-]{43}$/);
  expect((await fetch(first.address)).status).toBe(200);
  await expect(start()).rejects.toThrow("Another Lumora uses");
  const found = await readdir(dataFolder, { recursive: true });
  // The recursive listing goes through the link, so the report in `Photos` turns up a second time
  // under this path.
  const linked = join("support", "photos", "report.2023-2024.new");
  expect(new Set(found.filter((path) => path.includes(".new")))).toEqual(new Set([...kept, linked]));
  await first.close();

  const second = await start();
  expect(keyOf(second)).toBe(keyOf(first));
  await second.close();
  await rm(dataFolder, { recursive: true });
});
