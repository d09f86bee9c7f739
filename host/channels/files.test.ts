/*
 * Runs the file calls of a test platform on real folders. The tests cover the order of changes to
 * one file, a file of 20 megabytes, and the refusal of paths that lead out of the application's
 * folders. A second temporary folder lies outside them and holds the file that must stay out of
 * reach.
 */
import { mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestPlatform, type TestPlatform } from "../../src/platform/testing/index.ts";

let test_: TestPlatform;
let outside: string;

beforeEach(async () => {
  test_ = await createTestPlatform();
  outside = await mkdtemp(join(tmpdir(), "lumora-outside-"));
  await writeFile(join(outside, "secret"), "secret");
});

afterEach(async () => {
  await test_.close();
  await rm(outside, { recursive: true });
});

test("files are written, appended in order, moved and deleted", async () => {
  const { files, directories } = test_.platform;
  const folder = `${directories.support}/a/b`;
  await files.createFolder(folder);
  await files.write(`${folder}/x`, "old and long");
  // 48 is the character 0. The shorter content replaces the old text completely, with no rest of
  // it behind the new byte.
  await files.write(`${folder}/x`, new Uint8Array([48]), { flush: true });
  // Nobody waits between the five calls, yet the digits have to land in the order of the calls.
  await Promise.all([1, 2, 3, 4, 5].map((n) => files.append(`${folder}/x`, String(n))));
  expect(await files.readText(`${folder}/x`)).toBe("012345");
  // The end is exclusive: positions 2 and 3 hold the characters 2 and 3, whose codes are 50 and
  // 51.
  expect(await files.read(`${folder}/x`, { start: 2, end: 4 })).toEqual(new Uint8Array([50, 51]));
  await files.setModified(`${folder}/x`, 5000);
  await files.rename(`${folder}/x`, `${folder}/y`);
  expect(await files.list(folder)).toEqual([{ name: "y", kind: "file", size: 6, modifiedMs: 5000 }]);
  await files.remove(`${directories.support}/a`);
  // Removing what is already gone is no error.
  await files.remove(`${directories.support}/a`);
  expect(await files.status(folder)).toBeNull();
  await expect(files.read(`${folder}/x`)).rejects.toMatchObject({ code: "not_found" });
});

test("a long file arrives whole", async () => {
  const { files, directories } = test_.platform;
  // The pattern repeats after 251 bytes, out of step with any power of two, so swapped or repeated
  // parts would show.
  const content = new Uint8Array(20 * 1024 * 1024).map((_, index) => index % 251);
  await files.write(`${directories.cache}/long`, content);
  expect(Buffer.compare(await files.read(`${directories.cache}/long`), content)).toBe(0);
  // No helper file of the write may be left beside it.
  expect(await files.list(directories.cache)).toHaveLength(1);
});

test("paths outside the application's folders are refused", async () => {
  const { files, directories } = test_.platform;
  const { support } = directories;
  await symlink(outside, `${support}/link`, "junction");
  const refused = [
    `${outside}/secret`,
    `${support}/../preferences.json`,
    `${support}/../../../../etc/passwd`,
    `${support}-other/x`,
    `${support}/link/secret`,
    `${support}/x\0`,
    "relative",
    "",
    "content://lumora/unknown/secret",
    "content://../../etc/passwd",
    "/storage/emulated/0/x",
  ];
  for (const path of refused) {
    const calls = [
      () => files.status(path),
      () => files.read(path),
      () => files.write(path, ""),
      () => files.append(path, ""),
      () => files.createFolder(path),
      () => files.rename(path, `${support}/y`),
      () => files.copy(path, `${support}/y`),
      () => files.remove(path),
    ];
    for (const call of calls) await expect(call(), path).rejects.toMatchObject({ code: "forbidden" });
  }
  // What lies below a root can be removed, but not the root.
  await expect(files.remove(support)).rejects.toMatchObject({ code: "forbidden" });
  // Listing and removing mean the link itself, so neither is refused although it leads outside.
  expect(await files.list(support)).toMatchObject([{ name: "link", kind: "link" }]);
  await files.remove(`${support}/link`);
  expect(await files.list(support)).toEqual([]);
});
