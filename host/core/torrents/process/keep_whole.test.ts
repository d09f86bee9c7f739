/*
 * Plays a race between a slow cache and a copy that is being opened. Piece 2 arrives before the
 * copy is asked for, and its write to the cache is held back. Pieces 0 and 1 arrive once the copy
 * is open, then the cache may write, and the finished file must equal the film.
 */
import { createHash, randomBytes } from "node:crypto";
import { EventEmitter } from "node:events";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { keepWhole } from "./keep_whole.ts";
import type { LibraryTorrent } from "./library.ts";
import { PieceFolder } from "./piece_folder.ts";
import { SharedTorrent } from "./shared_torrent.ts";

const pieceLength = 1000;
const film = randomBytes(2500);
/**
 * Pieces 0 and 1 have 1000 bytes each. The last covers 2000 to 2499, as `subarray` stops at the
 * end of the film.
 */
const pieceOf = (index: number) => film.subarray(index * pieceLength, (index + 1) * pieceLength);

test("a piece that reached only the stream's cache while the copy was being opened gets into the copy", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-copy-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const library = Object.assign(new EventEmitter(), {
    wires: [],
    bitfield: { get: () => true },
    _onMetadata: async (_metadata: unknown) => {},
    _checkDone: () => {},
    destroy: () => library.emit("close"),
  });
  const shared = new SharedTorrent(() => library as unknown as LibraryTorrent);
  onTestFinished(() => shared.close());
  const pieces = [0, 1, 2].map((index) => createHash("sha1").update(pieceOf(index)).digest("hex"));
  const files = [{ path: "film.mp4", length: film.length, offset: 0 }];
  await library._onMetadata({ name: "film", length: film.length, pieceLength, pieces, files });
  library.emit("ready");
  // The piece counts as verified only when the store has called back.
  const arrive = (index: number) => shared.store.put(index, pieceOf(index), () => library.emit("verified", index));

  const slowDisk = Promise.withResolvers<void>();
  class SlowFolder extends PieceFolder {
    /**
     * All writes wait for the same promise; once it is resolved, later ones pass without delay.
     */
    override async write(index: number, bytes: Uint8Array) {
      await slowDisk.promise;
      await super.write(index, bytes);
    }
  }
  const cache = new SlowFolder(join(folder, "cache"));
  await shared.addShelf({ folder: cache, takes: () => true, fail: () => {} });
  arrive(2);
  const { files: wanted } = await shared.contents;
  const opened = Promise.withResolvers<void>();
  const kept = keepWhole(shared, {
    files: wanted,
    folder,
    minFreeSpace: 0,
    signal: new AbortController().signal,
    // Progress is reported only after the copies were opened. Further calls of `resolve` change
    // nothing.
    report: () => opened.resolve(),
  });
  await opened.promise;
  for (const index of [0, 1]) arrive(index);
  // Must come after the copy was opened, or piece 2 could already be in the cache by then and the
  // race would be gone.
  slowDisk.resolve();
  await kept;
  expect((await readFile(join(folder, "film.mp4"))).equals(film)).toBe(true);
});
