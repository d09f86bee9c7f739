import { randomBytes } from "node:crypto";
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createHostCore, type NativeCore } from "../../../../host/core/index.ts";
import { type Seeded, Seeder } from "../../../../host/core/torrents/testing/seeder.ts";
import { readSettings } from "../../../../host/settings.ts";
import { appCoreSignalHandlers, attachPlayerSignalHandlers, startNativeCore } from "../../../core_bridge/index.ts";
import { channelNames, setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { setLogSink } from "../../../shared/log.ts";
import { NativeTorrentEngine } from "../native_torrent_engine.ts";
import { torrentStorageKey } from "../torrent_sources.ts";
import type { DownloadSurroundings, TorrentDownloadSettings } from "./download_surroundings.ts";
import { TorrentDownloadManager } from "./torrent_download_manager.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

const timeout = 30_000;
const gibibyte = 1024 ** 3;
const film = randomBytes(3_000_000);
const subtitle = "1\n00:00:01,000 --> 00:00:02,000\nHello\n";

let folder: string;
let seeder: Seeder;
let films: Seeded;
let core: NativeCore;
let device: TestPlatform;
let settings: TorrentDownloadSettings;
let freeBytes: number | null;
let forgotten: string[];
let pressButton: (action: string) => unknown;
let manager: TorrentDownloadManager;
let notices: { active: number; completed: number; speed: string; lines: readonly string[] }[];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-queue-"));
  await mkdir(join(folder, "seed/Films"), { recursive: true });
  await writeFile(join(folder, "seed/Films/film.mp4"), film);
  await writeFile(join(folder, "seed/Films/film.en.srt"), subtitle);
  await writeFile(join(folder, "seed/Films/empty.txt"), "");
  seeder = new Seeder();
  settings = {
    enabled: true,
    autoResumeOnLaunch: true,
    maxConcurrentDownloads: 3,
    maxCache: 1,
    maxTotalCache: 1,
    minFreeSpace: 0,
    initialBuffer: 1,
    lookAhead: 1,
    metadataTimeout: 20_000,
  };
  freeBytes = null;
  forgotten = [];
  notices = [];
  setLogSink(null);
  await start();
  films = await seeder.offer(join(folder, "seed/Films"), device.platform.directories.temporary);
});

afterEach(async () => {
  await stop();
  seeder.close();
  setPlatform(null);
  await rm(folder, { recursive: true });
});

/** The application and its host, on the data of the time before. */
async function start(): Promise<void> {
  core = createHostCore({
    settings: { ...readSettings(), engineUrl: "", torrentPeers: "thisMachine" },
    dataFolder: folder,
    supportFolder: join(folder, "support"),
    resolvePath: (path) => device.host.resolvePath(path),
    pathOfHandle: (handle) => device.host.pathOfHandle(handle),
    versionCode: 1,
    log: () => {},
  });
  device = await createTestPlatform({ dataDir: folder, core });
  device.platform.addPageChannel(channelNames.player, {
    updateTorrentDownloadService: (notice: (typeof notices)[number]) => void notices.push(notice),
  } as never);
  setPlatform(device.platform);
  const handlers = appCoreSignalHandlers();
  attachPlayerSignalHandlers(handlers);
  await startNativeCore(handlers);
  const downloads = join(folder, "public_downloads");
  const surroundings: DownloadSurroundings = {
    loadSettings: async () => ({ torrentDownloads: settings, downloadDirectory: null }),
    isTorrentUri: (text) => text.startsWith("magnet:") || text.endsWith(".torrent"),
    freeDiskSpace: async () => freeBytes,
    forgetMediaMemory: async (ids) => void forgotten.push(...ids),
    onTorrentDownloadAction: (listener) => void (pressButton = listener),
    showTorrentDownloads() {},
    publicDownloadDirectory: async () => downloads,
    resolveDownloadDirectory: async (requested) => requested ?? downloads,
    isSafStoragePath: (path) => path.startsWith("content://"),
    prepareSafDownloadTarget: async () => null,
  };
  manager = new TorrentDownloadManager(new NativeTorrentEngine(surroundings), surroundings);
}

async function stop(): Promise<void> {
  await device.close();
  await core.close();
}

async function reached(id: string, isMeant: (task: TorrentDownloadTask) => boolean): Promise<TorrentDownloadTask> {
  for (;;) {
    const task = manager.tasks.peek().find((each) => each.id === id);
    if (task && isMeant(task)) return task;
    if (task?.state === "failed") throw new Error(task.errorMessage ?? "");
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
}

const completed = ({ state }: TorrentDownloadTask) => state === "completed";

test("a torrent is downloaded whole, is known by any of its sources, and goes with its files", {
  timeout,
}, async () => {
  const [first, second] = await Promise.all(
    [films.magnet, ` ${films.magnet}`].map((source) => manager.addTorrentTask({ source, displayName: "My: film" })),
  );
  expect(second!.id).toBe(first!.id);
  const identity = await torrentStorageKey(films.path);
  expect(first!.storageKey).toBe(`torrent_My film_${identity.slice(5, 17)}`);
  const task = await reached(first!.id, completed);
  const sizes = Object.fromEntries(task.files.map(({ name, length }) => [name, length]));
  expect(sizes).toEqual({ "Films/film.mp4": film.length, "Films/film.en.srt": 38, "Films/empty.txt": 0 });
  expect([task.downloadedBytes, task.totalBytes, task.errorMessage]).toEqual([
    film.length + 38,
    film.length + 38,
    null,
  ]);
  const index = task.files.find(({ isVideo }) => isVideo)!.index;
  const path = task.downloadPaths.get(index)!;
  expect((await readFile(path)).equals(film)).toBe(true);
  expect(await manager.validateCompletedTorrentFile(task.id, index)).toBe(path);
  expect(await manager.findTorrentTaskForSource(films.path)).toBe(task);
  expect(manager.progressForSource(films.path)).toMatchObject({ isComplete: true, totalBytes: film.length + 38 });
  expect(await manager.addTorrentTask({ source: films.path })).toBe(task);
  expect(await readdir(join(folder, "cache/tarvix_torrents_v3/background_jobs")).catch(() => [])).toEqual([]);

  await rm(path);
  expect(await manager.validateCompletedTorrentFile(task.id, index)).toBeNull();
  await manager.releasePlayerFromTorrentTask(task.id);
  await reached(task.id, completed);
  expect((await readFile(path)).equals(film)).toBe(true);

  await manager.removeTorrentTask(task.id, { deleteFiles: true });
  expect(manager.tasks.peek()).toEqual([]);
  expect(await readdir(join(folder, "public_downloads"))).toEqual([]);
  expect(forgotten).toContain(`media:torrent:${identity}:${index}`);
  expect(forgotten).toContain(`media:device:${path}`);
});
