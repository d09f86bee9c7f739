/*
 * Opens the notes on one file again and again, and checks which pieces each opening knows from
 * those before.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { PieceNotes } from "./piece_notes.ts";

test("pieces are known again unless the file was changed, is another torrent's, or wasn't checked to its end", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-notes-"));
  const path = join(folder, "film.mp4");
  const hashes = ["one", "two"];
  // Returns what was known before `added` was noted, so each expectation shows what the earlier
  // calls left.
  const reopen = async (hashes: readonly string[], added: readonly number[] = [], isChecked = true) => {
    const { notes, known } = await PieceNotes.open({ path, hashes });
    for (const index of added) await notes.add(index);
    if (isChecked) await notes.endCheck();
    await notes.close();
    return known;
  };
  await writeFile(path, "first");
  expect(await reopen(hashes, [4, 7])).toBeNull();
  expect(await reopen(hashes, [1])).toEqual([4, 7]);
  expect(await reopen(hashes)).toEqual([4, 7, 1]);
  // Piece 2 is noted but the check isn't ended, so the next opening still knows nothing. That one
  // ends it, and the third gets an empty list.
  expect(await reopen(["other"], [2], false)).toBeNull();
  expect(await reopen(["other"])).toBeNull();
  expect(await reopen(["other"])).toEqual([]);
  // Both texts have five bytes, so the size can't tell them apart; the pause gives the second a
  // later time of change.
  await new Promise((resolve) => setTimeout(resolve, 20));
  await writeFile(path, "other");
  expect(await reopen(["other"])).toBeNull();
  await rm(folder, { recursive: true });
});
