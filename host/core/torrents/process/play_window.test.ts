/*
 * Fills a cache beyond its budget around a playing position and checks which pieces a trim leaves.
 * The torrent is a stub whose store answers from the cache itself, so a piece that was let go is
 * gone for both.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { PlayWindow } from "./play_window.ts";
import type { SharedTorrent } from "./shared_torrent.ts";
import { StreamCache } from "./stream_cache.ts";

const mebibyte = 1024 * 1024;

test("a full cache lets go of what was used longest ago, but of nothing that plays next", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-window-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const length = 20 * mebibyte;
  const file = { index: 0, path: "film.mkv", length, offset: 0, isVideo: true, isSubtitle: false, isPadding: false };
  const contents = { name: "film", length, pieceLength: mebibyte, hashes: [], files: [file] };
  const cache = new StreamCache(folder);
  await cache.pieces.open();
  const shared = {
    fetching: { hurry: () => () => {}, want: () => {} },
    store: { has: (index: number) => cache.pieces.has(index) },
    forget: () => {},
  } as unknown as SharedTorrent;
  // The look-ahead stays at 3 MiB, as it is below 80% of the budget (4.8 MiB).
  const limits = { maxCache: 6 * mebibyte, minFreeSpace: 0, lookAhead: 3 * mebibyte };
  const window = new PlayWindow(shared, { contents, file, cache, limits }, () => {});
  window.moveTo(10 * mebibyte);
  // The order of adding is the order of age. Ten pieces against a budget of six: four must go.
  for (const index of [0, 11, 12, 3, 4, 10, 5, 6, 7, 8]) cache.pieces.add(index, mebibyte);

  window.trim();

  // From the oldest on, 0, 11, 12 and 10 are passed over as needed, while 3, 4, 5 and 6 go. Then
  // the budget is met, and 7 and 8 stay.
  const held = Array.from({ length: 20 }, (_, index) => index).filter((index) => cache.pieces.has(index));
  expect(held).toEqual([0, 7, 8, 10, 11, 12]);
});
