/*
 * Kills the host in the middle of a torrent download and checks that it goes on from what was on
 * disk, can be paused from its notice and ends with the right bytes. The task is written into the
 * preferences before the first start, so the host finds it waiting. The seeder's speed limit
 * leaves time to act between the steps.
 */
import { randomBytes } from "node:crypto";
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Seeder } from "../host/core/torrents/testing/seeder.ts";
import { startApp } from "./harness.ts";

/**
 * Random bytes, so a missing or misplaced piece can't go unnoticed in the comparison. At 2,000,000
 * bytes a second they take about six seconds.
 */
const film = randomBytes(12_000_000);
let folder: string;
let seeder: Seeder;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-queue-"));
  await mkdir(join(folder, "seed"));
  await writeFile(join(folder, "seed/film.mp4"), film);
  seeder = new Seeder();
});
afterAll(async () => {
  seeder.close();
  await rm(folder, { recursive: true });
});

test("a download goes on after its host was killed, and its notice can pause it", async () => {
  const { magnet } = await seeder.offer(join(folder, "seed"), folder);
  const storageKey = "torrent_Film_0123456789ab";
  const task = {
    id: "1_film",
    source: magnet,
    displayName: "Film",
    storageKey,
    downloadDirectory: join(folder, "data/downloads"),
    state: "queued",
    files: [{ index: 0, name: "seed/film.mp4", length: film.length, isVideo: true, isSubtitle: false }],
    totalBytes: film.length,
  };
  await mkdir(join(folder, "data"));
  const tasks = { kind: "text", value: JSON.stringify([task]) };
  await writeFile(join(folder, "data/preferences.json"), JSON.stringify({ "tarvix.torrent_download_tasks.v1": tasks }));
  await seeder.limitSpeed(2_000_000);
  const app = await startApp({ dataDir: join(folder, "data"), locale: "en-US" });
  const partial = join(task.downloadDirectory, storageKey, "seed/film_incompleted.mp4");
  // Its length says nothing: it has holes.
  const heldShare = () =>
    stat(partial).then(
      ({ blocks }) => (blocks * 512) / film.length,
      () => 0,
    );
  // Above 0.6, more than 7,200,000 of the 12,000,000 bytes take up space on disk before the host
  // is killed.
  await expect.poll(heldShare).toBeGreaterThan(0.6);
  await app.restartHost("SIGKILL");
  const before = await seeder.limitSpeed(1_000_000);
  await app.reopenPage();

  const { page } = app;
  await page.getByRole("button", { name: "Skip" }).click();
  await page.getByRole("button", { name: "Torrent downloads" }).click();
  await page.getByText(/^\d+\.\d% · Film$/).waitFor();
  await page.getByRole("button", { name: "Pause all" }).click();
  await page.getByRole("button", { name: "Torrent downloads" }).waitFor({ state: "detached" });
  await seeder.limitSpeed(-1);
  await page.goto(new URL("/torrents", page.url()).href);
  await page.getByRole("button", { name: "Resume" }).click();
  const done = join(task.downloadDirectory, storageKey, "seed/film.mp4");
  // The finished file has another name than the partial one; until it can be read, the answer is
  // false and the poll goes on.
  await expect
    .poll(() =>
      readFile(done).then(
        (bytes) => bytes.equals(film),
        () => false,
      ),
    )
    .toBe(true);
  // With some 60 percent held, about 4,800,000 bytes were left to send, below the limit of
  // 6,000,000. Starting over would take 12,000,000.
  expect((await seeder.limitSpeed(-1)) - before).toBeLessThan(film.length * 0.5);
  await app.close();
});
