/*
 * Writes in two rounds to more files than may be open at once, then checks the count of open
 * descriptors, the contents, and the error for a file that is gone.
 */
import { constants, readdirSync } from "node:fs";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { RarelyOpenFile } from "./rarely_open_file.ts";

/**
 * Elsewhere than on Linux the count is 0, and the limit below holds trivially.
 */
const countOpen = () => (process.platform === "linux" ? readdirSync("/proc/self/fd").length : 0);

test("hundreds of files are written in turns with a few open at a time, and one that vanished is missed", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-files-"));
  const paths = Array.from({ length: 900 }, (_, index) => join(folder, `${index}`));
  await Promise.all(paths.map((path) => writeFile(path, "")));
  const before = countOpen();
  const files = paths.map((path) => new RarelyOpenFile(path, constants.O_WRONLY | constants.O_APPEND));
  for (const text of ["a", "b"]) for (const file of files) await file.use((handle) => handle.write(text));
  // Surplus handles are closed without anybody waiting for them, hence the polling.
  await expect.poll(() => countOpen() - before).toBeLessThan(600);
  expect(new Set(await Promise.all(paths.map((path) => readFile(path, "utf8"))))).toEqual(new Set(["ab"]));

  await rm(folder, { recursive: true });
  // The first file lost its handle to the 899 used after it, so this use has to open the path
  // again.
  await expect(files[0]!.use((handle) => handle.write("c"))).rejects.toThrow("The file or its folder was removed.");
  await Promise.all(files.map((file) => file.close()));
});
