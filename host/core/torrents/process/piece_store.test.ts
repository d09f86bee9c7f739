/*
 * Builds a torrent of one 8-byte piece that spans two files, and writes it through a store whose
 * copies lie in separate folders. The piece may be read only once the copies together cover both
 * files.
 */
import { createHash } from "node:crypto";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { PieceStore } from "./piece_store.ts";
import { WholeCopy } from "./whole_copy.ts";

test("what two folders have of a piece is not taken for the rest of it", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-store-"));
  const piece = Buffer.from("film.srt");
  const file = { isVideo: false, isSubtitle: false, isPadding: false };
  const film = { ...file, index: 0, path: "a", offset: 0, length: 5 };
  const subtitle = { ...file, index: 1, path: "b", offset: 5, length: 3 };
  const hashes = [createHash("sha1").update(piece).digest("hex")];
  const contents = { name: "", length: 8, pieceLength: 8, hashes, files: [film, subtitle] };
  const store = new PieceStore();
  store.contents = contents;
  const keep = async (name: string, file: typeof film) => {
    const copy = await WholeCopy.open(contents, file, join(folder, name));
    store.copies.add({ copy, listeners: new Set(), fail: () => {} });
  };
  await keep("one", film);
  // Summed per folder, 5 + 5 bytes would pass for the 8 of the piece. Counted once per file they
  // are 5, so the read must fail.
  await keep("two", film);
  await store.write(0, piece);
  await expect(store.read(0, 0, 8)).rejects.toThrow("not here");
  await keep("one", subtitle);
  // This copy was opened after the first write, so the piece has to come again before its last 3
  // bytes are here.
  await store.write(0, piece);
  expect(Buffer.from(await store.read(0, 0, 8)).toString()).toBe("film.srt");
  await Promise.all([...store.copies].map(({ copy }) => copy.close()));
  await rm(folder, { recursive: true });
});
