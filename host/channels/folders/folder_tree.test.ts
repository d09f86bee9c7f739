/*
 * Checks in a real temporary folder that readSubtitles lists subtitles before plain texts when not
 * everything fits.
 */
import { mkdtemp, rm, truncate, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readSubtitles } from "./folder_tree.ts";

test("long texts beside a film don't keep its subtitles from coming, and come only as far as there is room", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-folder-"));
  try {
    for (const name of ["a.txt", "b.txt", "Film.en.srt", "other.srt"]) await writeFile(join(folder, name), "text");
    // Each text grows to 6 MiB, so the two take 12 MiB together, and the expected list has room
    // for one.
    for (const name of ["a.txt", "b.txt"]) await truncate(join(folder, name), 6 * 1024 * 1024);
    const found = await readSubtitles(folder, "Film.mkv", (path) => path);
    // Either text may come, as directory order isn't fixed.
    expect(found.map(({ name }) => name)).toEqual(["Film.en.srt", "other.srt", expect.stringMatching(/^[ab]\.txt$/)]);
  } finally {
    await rm(folder, { recursive: true });
  }
});
