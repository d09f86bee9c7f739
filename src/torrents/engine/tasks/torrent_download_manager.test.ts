/*
 * Runs the download manager with its engine and a host core against a local seeder that offers one
 * small torrent. `start` builds the application and its host on a temporary folder and `stop` ends
 * them, so a test that calls both in turn imitates a restart on the data left behind. Tests wait
 * by polling the task list through `reached`, and slow the seeder down when they have to act in
 * the middle of a download. The variables at the top are shared: `beforeEach` resets them, and the
 * surroundings handed to the manager read or fill them.
 */
import { randomBytes } from "node:crypto";
import { cp, mkdir, readdir, readFile, realpath, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Seeded, Seeder } from "../../../../host/core/torrents/testing/seeder.ts";
import { createHostCore, type NativeCore } from "../../../../host/host_core.ts";
import { readSettings } from "../../../../host/settings.ts";
import { FilmsFirst } from "../../../../host/web/films_first.ts";
import { appCoreSignalHandlers, attachPlayerSignalHandlers, startNativeCore } from "../../../core_bridge/index.ts";
import { channelNames, setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { prepareSafDownloadTarget, readableStoragePath } from "../../../player_kit/settings/download_directory.ts";
import { setLogSink } from "../../../shared/log.ts";
import { ExplainedError } from "../../../ui_kit/index.ts";
import { NativeTorrentEngine } from "../native_torrent_engine.ts";
import { metadataOptions } from "../stream_options.ts";
import { torrentStorageKey } from "../torrent_sources.ts";
import type { DownloadSurroundings, TorrentDownloadSettings } from "./download_surroundings.ts";
import { keepTorrentCopy } from "./torrent_copies.ts";
import { TorrentDownloadManager } from "./torrent_download_manager.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

const gibibyte = 1024 ** 3;
/**
 * With the subtitle and an empty file the torrent holds 3,000,038 bytes.
 */
const film = randomBytes(3_000_000);
/**
 * 2 + 30 + 6 = 38 bytes, a size that the tests below expect as a number.
 */
const subtitle = "1\n00:00:01,000 --> 00:00:02,000\nHello\n";

/** The same for all tests, as the application looks for its folders once. */
const folder = join(tmpdir(), `lumora-queue-${process.pid}`);
/** One that the user may grant. */
const ownFolder = `${folder}-user`;
let seeder: Seeder;
let films: Seeded;
let playing: FilmsFirst;
let core: NativeCore;
let device: TestPlatform;
let settings: TorrentDownloadSettings;
let freeBytes: number | null;
let forgotten: string[];
let pressButton: (action: string) => Promise<unknown>;
let engine: NativeTorrentEngine;
let manager: TorrentDownloadManager;
let notices: { active: number; completed: number; speed: string; lines: readonly string[] }[];

// `ownFolder` is made without `recursive`, so a folder left there by an earlier test makes this
// fail instead of being used with its old contents.
beforeEach(async () => {
  await mkdir(join(folder, "seed/Films"), { recursive: true });
  await mkdir(ownFolder);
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
  // While this is null, size keeps no torrent out of the queue; only the storage test sets a
  // number.
  freeBytes = null;
  forgotten = [];
  notices = [];
  setLogSink(null);
  await start();
  // Has to follow `start`, which sets the `device` whose temporary folder is used here.
  films = await seeder.offer(join(folder, "seed/Films"), device.platform.directories.temporary);
});

afterEach(async () => {
  await stop();
  seeder.close();
  setPlatform(null);
  await rm(folder, { recursive: true });
  await rm(ownFolder, { recursive: true });
});

/** The application and its host, on the data of the time before. */
async function start(): Promise<void> {
  playing = new FilmsFirst();
  core = createHostCore({
    films: playing,
    settings: { ...readSettings(), engineUrl: "", torrentPeers: "thisMachine" },
    dataFolder: folder,
    supportFolder: join(folder, "support"),
    // These functions look up `device` when they are called, as it is created only after the core
    // that it takes.
    resolvePath: (path) => device.host.resolvePath(path),
    pathOfHandle: (handle) => device.host.pathOfHandle(handle),
    versionCode: 1,
    log: () => {},
  });
  device = await createTestPlatform({ dataDir: folder, core, settings: { userFolders: [ownFolder] } });
  // Plays the page behind the player channel: it collects the notices that the application sends,
  // and `pressButton` calls back through the same channel as a button of the notice would.
  const player = device.platform.addPageChannel(channelNames.player, {
    updateTorrentDownloadService: (notice: (typeof notices)[number]) => void notices.push(notice),
  } as never);
  pressButton = (action) => player.call("torrentDownloadAction", action);
  setPlatform(device.platform);
  const handlers = appCoreSignalHandlers();
  attachPlayerSignalHandlers(handlers);
  await startNativeCore(handlers);
  const downloads = join(folder, "public_downloads");
  const surroundings: DownloadSurroundings = {
    // Read anew at each call, so a test that replaces `settings` changes what the manager finds
    // the next time it loads them.
    loadSettings: async () => ({ torrentDownloads: settings, downloadDirectory: null }),
    isTorrentUri: (text) => text.startsWith("magnet:") || text.endsWith(".torrent"),
    // Also read at each call, like the settings.
    freeDiskSpace: async () => freeBytes,
    readableStoragePath,
    // The ids are only recorded, so a test can tell which memories would go and which are spared.
    forgetMediaMemory: async (ids) => void forgotten.push(...ids),
    showTorrentDownloads() {},
    publicDownloadDirectory: async () => downloads,
    resolveDownloadDirectory: async (requested) => requested ?? downloads,
    isSafStoragePath: (path) => path.startsWith("content://"),
    prepareSafDownloadTarget,
  };
  engine = new NativeTorrentEngine(surroundings);
  manager = new TorrentDownloadManager(engine, surroundings);
}

/**
 * Leaves the folder and the seeder as they are; that is what lets the next `start` find the saved
 * tasks and go on with them.
 */
async function stop(): Promise<void> {
  playing.close();
  await device.close();
  await core.close();
}

/**
 * Looks every 10 ms until the task satisfies `isMeant`. A failed task throws its own message,
 * unless `isMeant` accepts it first. A task that isn't listed or never gets there is waited for
 * without end, so only the time limit of the test reports it.
 */
async function reached(id: string, isMeant: (task: TorrentDownloadTask) => boolean): Promise<TorrentDownloadTask> {
  for (;;) {
    const task = manager.tasks.peek().find((each) => each.id === id);
    if (task && isMeant(task)) return task;
    if (task?.state === "failed") throw new Error(task.errorMessage ?? "");
    await later();
  }
}

/** Ends the application while a download runs, and says how much was sent for it. */
async function stopInTheMiddle(): Promise<{ id: string; sent: number }> {
  // Slowed down so that the film isn't complete before the stop.
  await seeder.limitSpeed(1_000_000);
  const { id } = await manager.addTorrentTask({ source: films.magnet });
  // That is more than 1,200,000 of the film's 3,000,000 bytes.
  await reached(id, ({ downloadedBytes }) => downloadedBytes > film.length * 0.4);
  await stop();
  // The call with -1 lifts the limit and answers how much was sent so far. Tests subtract this
  // from a later answer to learn what the second part cost.
  return { id, sent: await seeder.limitSpeed(-1) };
}

/** Another folder, which the user allows downloads to go to. */
async function grantFolder(): Promise<{ granted: string; downloadDirectory: string }> {
  // The real path, since a system's temporary folder can lie behind a symbolic link.
  const granted = join(await realpath(ownFolder), "Films");
  await mkdir(granted);
  const folders = device.platform.channel(channelNames.folders);
  // The answer is the name under which the application uses the folder, and it differs from the
  // path; the test about clearing needs both.
  return { granted, downloadDirectory: await folders.invoke("grant", { path: granted, use: "downloads" }) };
}

const later = () => new Promise((resolve) => setTimeout(resolve, 10));

const completed = ({ state }: TorrentDownloadTask) => state === "completed";

test("a torrent is downloaded whole, is known by any of its sources, and goes with its files", {}, async () => {
  // Both calls may search the list before either task is in it. They get one id because the
  // manager searches again when it is their turn to add; the space in front is trimmed away.
  const [first, second] = await Promise.all(
    [films.magnet, ` ${films.magnet}`].map((source) => manager.addTorrentTask({ source, displayName: "My: film" })),
  );
  expect(second!.id).toBe(first!.id);
  const identity = await torrentStorageKey(films.path);
  // The colon is dropped from the display name, and twelve characters of the identity follow it,
  // from the sixth on.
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
  // `toBe` asks for the very object in the list, so neither the search nor the adding below may
  // make a new task.
  expect(await manager.findTorrentTaskForSource(films.path)).toBe(task);
  // This lookup can't wait for the file to be read. It knows the path only because the search just
  // before stored its identity, so the two lines can't change places.
  expect(manager.progressForSource(films.path)).toMatchObject({ isComplete: true, totalBytes: film.length + 38 });
  expect(await manager.addTorrentTask({ source: films.path })).toBe(task);
  // A finished download leaves no job in the cache; the folder may also be missing, which counts
  // as empty.
  expect(await readdir(join(folder, "cache/tarvix_torrents_v3/background_jobs")).catch(() => [])).toEqual([]);

  // With the file gone, validation answers null and puts the finished task back in the queue, but
  // starts nothing. Releasing the player is what sets the queue going, so the film is fetched a
  // second time.
  await rm(path);
  expect(await manager.validateCompletedTorrentFile(task.id, index)).toBeNull();
  await manager.releasePlayerFromTorrentTask(task.id);
  await reached(task.id, completed);
  expect((await readFile(path)).equals(film)).toBe(true);

  await manager.removeTorrentTask(task.id, { deleteFiles: true });
  expect(manager.tasks.peek()).toEqual([]);
  // The torrent's own folder has gone too, not just the files in it.
  expect(await readdir(join(folder, "public_downloads"))).toEqual([]);
  expect(forgotten).toContain(`media:torrent:${identity}:${index}`);
  expect(forgotten).toContain(`media:device:${path}`);
});

test("the copy of a picked .torrent file goes with its task, and the user's own file never does", async () => {
  const source = await keepTorrentCopy(await readFile(films.path));
  const { id } = await manager.addTorrentTask({ source });
  await reached(id, completed);
  await manager.removeTorrentTask(id, { deleteFiles: false });
  // The copy goes although `deleteFiles` is false, because that option is about the downloaded
  // files.
  expect(await device.platform.files.status(source)).toBeNull();
  // `films.path` lies outside the folder of copies, so `removeTorrentCopy` leaves it alone even
  // when files are to be deleted.
  const own = await manager.addTorrentTask({ source: films.path, startNow: false });
  await manager.removeTorrentTask(own.id, { deleteFiles: true });
  expect(await device.platform.files.status(films.path)).not.toBeNull();
});

test("a download goes on by itself after a restart, and fetches only what is missing", async () => {
  const { id, sent } = await stopInTheMiddle();
  await start();
  await manager.restoreTorrentTasks();
  const { downloadPaths, files } = await reached(id, completed);
  const path = downloadPaths.get(files.find(({ isVideo }) => isVideo)!.index)!;
  expect((await readFile(path)).equals(film)).toBe(true);
  // Over 1,200,000 bytes of the film were there at the stop, so fewer than 1,800,000 were missing.
  // The bound of 1,950,000 leaves some room for data sent twice, while a download from the
  // beginning would exceed it.
  expect((await seeder.limitSpeed(-1)) - sent).toBeLessThan(film.length * 0.65);

  // From here on the opposite setting is tested. With the seeder closed and the film deleted, the
  // resumed task can't finish, so it is still open at the next restart.
  settings = { ...settings, autoResumeOnLaunch: false };
  seeder.close();
  await rm(path);
  await manager.validateCompletedTorrentFile(id, files.find(({ isVideo }) => isVideo)!.index);
  await manager.resumeTorrentTask(id);
  const { preferences } = device.platform;
  // Waits for the saved state and not the one in memory, as the restart reads the preferences.
  // Stopped any earlier, the task might not have been saved as running, and the test would show
  // nothing.
  while (!(await preferences.getString("tarvix.torrent_download_tasks.v1"))!.includes('"downloading"')) await later();
  await stop();
  await start();
  await manager.restoreTorrentTasks();
  expect(manager.tasks.peek()[0]).toMatchObject({ id, state: "paused", downloadSpeedBytes: 0 });
});

test("an unfinished download that came along to another home folder goes on there", async () => {
  const { id, sent } = await stopInTheMiddle();
  const [usual, gone] = [join(folder, "public_downloads"), join(ownFolder, "before")];
  const preferences = join(folder, "preferences.json");
  // Edited between `stop` and `start`, while the application isn't running. The saved paths now
  // name a folder that doesn't exist, though the files still lie in the usual one.
  await writeFile(preferences, (await readFile(preferences, "utf8")).replaceAll(usual, gone));
  await writeFile(join(folder, "granted_places.json"), JSON.stringify([{ id: "before", path: gone, use: "written" }]));
  await start();
  await manager.restoreTorrentTasks();
  const { downloadPaths, downloadDirectory } = await reached(id, completed);
  // The task's folder and each file path must have been rewritten to the usual folder; one left
  // behind would show up in this list.
  expect([downloadDirectory, ...downloadPaths.values()].filter((path) => !path.startsWith(usual))).toEqual([]);
  expect((await seeder.limitSpeed(-1)) - sent).toBeLessThan(film.length * 0.65);
  // Nothing was created in the place that the old paths named.
  expect(await readdir(ownFolder)).toEqual([]);
});

test("emptying the cache leaves a paused download the pieces that its file shares with others", async () => {
  await seeder.limitSpeed(1_000_000);
  const metadata = await manager.resolveMetadata(films.magnet);
  // Only the film is chosen, so a piece that also holds bytes of a neighbouring file can't go into
  // the film's file as a whole and is kept in the job's folder.
  const selectedFileIndexes = new Set([metadata.files.find(({ isVideo }) => isVideo)!.index]);
  const { id } = await manager.addTorrentTask({ source: films.magnet, metadata, selectedFileIndexes });
  const sharedPieces = () => readdir(join(folder, "cache/tarvix_torrents_v3/background_jobs", id, "pieces"));
  // The folder may not exist yet, which counts as no pieces.
  while ((await sharedPieces().catch(() => [])).length === 0) await later();
  await manager.pauseTorrentTask(id);
  await stop();
  await start();
  // No restore is asked for here: `clearTorrentCache` restores the list itself before it names the
  // jobs to spare, and a paused task is among them.
  await manager.clearTorrentCache();
  expect(await sharedPieces()).toHaveLength(1);
  await seeder.limitSpeed(-1);
  await manager.resumeTorrentTask(id);
  // Completion shows that the spared piece and the partial file still fit together.
  await reached(id, completed);
});

test("the notice tells what runs, and its button pauses everything until it is resumed", async () => {
  await seeder.limitSpeed(1_000_000);
  // Hides the function `start` within this test. The spy lets calls through and keeps their
  // arguments, from which the last `onStatus` is taken below.
  const start = vi.spyOn(engine, "startBackgroundTorrentDownload");
  const { id } = await manager.addTorrentTask({ source: films.magnet, displayName: "Film" });
  await reached(id, ({ downloadedBytes }) => downloadedBytes > 0);
  // The first notices may still show no speed, so this waits for one that does.
  while (!notices.some(({ speed }) => speed !== "0 B/s")) await later();
  expect(notices.at(-1)).toMatchObject({
    active: 1,
    completed: 0,
    lines: [expect.stringMatching(/^\d+\.\d% · Film$/)],
  });
  await pressButton("pauseAll");
  // Checked without polling: by the time the button's action has ended, the notice must already
  // show that nothing runs.
  expect(notices.at(-1)).toEqual({ active: 0, completed: 0, speed: "0 B/s", lines: [] });
  expect(manager.tasks.peek()[0]).toMatchObject({ state: "paused", downloadSpeedBytes: 0, errorMessage: null });
  // One more report was on its way
  const { onStatus, files } = start.mock.lastCall![0];
  const late = { sourceUrl: "", generation: 0, state: "downloading", downloadedBytes: 1, totalBytes: 2, path: "" };
  // The callback of the stopped run can still be called. Its report says "downloading", and the
  // task has to stay paused all the same.
  onStatus(files[0]!.index, late);
  expect(manager.tasks.peek()[0]!.state).toBe("paused");
  await seeder.limitSpeed(-1);
  await manager.resumeTorrentTask(id);
  await reached(id, completed);
  expect(notices.at(-1)).toMatchObject({ active: 0, completed: 1 });
});

test("a download says that it waits for the player, and goes on by itself unless it was paused", async () => {
  await seeder.limitSpeed(500_000);
  const { id } = await manager.addTorrentTask({ source: films.magnet });
  await reached(id, ({ downloadedBytes }) => downloadedBytes > 0);
  // Tells the host that a player has a film open, for which downloads step back.
  const play = () => playing.tellPlayer("one", "http://films.example/a.mp4", "short");
  play();
  await reached(id, ({ state }) => state === "waitingForPlayer");
  await manager.pauseTorrentTask(id);
  playing.forgetPlayer("one");
  // That nothing happens can only be seen by waiting. A task that was paused while it waited must
  // not start when the player goes.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(manager.tasks.peek()[0]!.state).toBe("paused");
  // The player is back before the task is resumed, so the task has to reach the waiting state
  // again and not download past it.
  play();
  await manager.resumeTorrentTask(id);
  await reached(id, ({ state }) => state === "waitingForPlayer");
  // The limit is lifted while the task still waits, so the rest comes quickly once the player is
  // forgotten.
  await seeder.limitSpeed(-1);
  playing.forgetPlayer("one");
  await reached(id, completed);
});

test("a torrent is added only when it fits beside what others still need", async () => {
  freeBytes = 10 * gibibyte;
  settings = { ...settings, minFreeSpace: gibibyte };
  // Each letter gives a torrent of its own, as it fills all 40 digits of the hash. The ready
  // metadata spares a lookup that could find nobody, and `startNow: false` keeps the tasks from
  // running.
  const add = (letter: string, length: number) =>
    manager.addTorrentTask({
      source: `magnet:?xt=urn:btih:${letter.repeat(40)}`,
      startNow: false,
      metadata: {
        name: letter,
        totalSize: length,
        files: [{ index: 0, name: "film.mp4", length, isVideo: true, isSubtitle: false }],
      },
    });
  const other = await add("a", 4 * gibibyte);
  // Of 10 GiB free, 4 are reserved for the first torrent and 1 must stay free, which leaves 5. One
  // byte more is refused, and exactly 5 GiB fit.
  await expect(add("b", 5 * gibibyte + 1)).rejects.toThrow(
    "Not enough storage for this torrent: 5.0 GiB required, 5.0 GiB available after reservations.",
  );
  const last = await add("b", 5 * gibibyte);
  // Another 5 GiB wouldn't fit, but a torrent that is already listed is answered before storage is
  // looked at.
  expect(await add("b", 5 * gibibyte)).toBe(last);
  await manager.cancelTorrentTask(other.id);
  // The cancelled task no longer reserves its 4 GiB.
  expect(await manager.torrentStorageStatus()).toEqual({
    freeBytes,
    reservedBytes: 5 * gibibyte,
    minFreeSpaceBytes: gibibyte,
  });
  // A cancelled task doesn't count as the same torrent, so a new one is made. It just fits: 10 - 5
  // - 1 = 4 GiB.
  const again = await add("a", 4 * gibibyte);
  expect(again.id).not.toBe(other.id);
  // When the free space isn't known, even 100 GiB are accepted.
  freeBytes = null;
  await add("c", 100 * gibibyte);
  settings = { ...settings, enabled: false };
  // A listed torrent is answered even while the queue is disabled, and with its stored size, not
  // the single byte given here.
  expect(await add("c", 1)).toMatchObject({ totalBytes: 100 * gibibyte });
  await expect(add("d", 1)).rejects.toThrow("The torrent download queue is disabled.");
  // The source is checked before the settings, hence this message although the queue is still
  // disabled.
  await expect(manager.addTorrentTask({ source: "film.mp4" })).rejects.toThrow(
    "A magnet link or .torrent file is required.",
  );

  // The cancelled task of the same torrent shares its folder and what the player remembers.
  const file = join(again.downloadDirectory, again.storageKey, "film.mp4");
  await mkdir(join(file, ".."), { recursive: true });
  await writeFile(file, "film");
  await manager.removeTorrentTask(other.id, { deleteFiles: true });
  expect(await readFile(file, "utf8")).toBe("film");
  // Only the id built from the task's own id is forgotten. The others belong to the new task of
  // the same torrent as well.
  expect(forgotten).toEqual([`library:torrent:${other.id}:0`]);
});

test("a folder that the user granted takes the files, also of a torrent that lies elsewhere, and loses them with the task", async () => {
  const { granted, downloadDirectory } = await grantFolder();
  const earlier = await manager.addTorrentTask({ source: films.magnet });
  await reached(earlier.id, completed);
  // The finished files stay in the usual folder, so the torrent is already on the disk when it is
  // added again for the granted one.
  await manager.removeTorrentTask(earlier.id, { deleteFiles: false });
  const { id, storageKey } = await manager.addTorrentTask({ source: films.magnet, downloadDirectory });
  const { downloadPaths, files } = await reached(id, completed);
  // The list of the task also has the empty file, but here only the two with contents are on the
  // disk.
  expect((await readdir(join(granted, storageKey, "Films"))).sort()).toEqual(["film.en.srt", "film.mp4"]);
  expect((await readFile(join(granted, storageKey, "Films/film.mp4"))).equals(film)).toBe(true);
  const { index } = files.find(({ isVideo }) => isVideo)!;
  // In a granted folder the task records content addresses, not paths, and validation answers the
  // same form.
  expect(downloadPaths.get(index)).toMatch(/^content:.*film\.mp4$/);
  expect(await manager.validateCompletedTorrentFile(id, index)).toBe(downloadPaths.get(index));
  const size = () =>
    device.platform.channel(channelNames.player).invoke("getSafManagedDownloadSize", { directory: downloadDirectory });
  expect(await size()).toBeGreaterThan(film.length);
  // As downloads from before there was a mark
  await rm(join(granted, storageKey, ".tarvix_download"));
  // Without its mark the folder no longer counts as a managed download. Clearing spares such a
  // folder, so the task has to stay with its files.
  expect(await size()).toBe(0);
  await manager.clearTorrentTasks(downloadDirectory);
  expect(manager.tasks.peek()).toMatchObject([{ id, state: "completed" }]);
  // Removing the task by its id deletes the files even though the mark is missing.
  await manager.removeTorrentTask(id, { deleteFiles: true });
  expect(await readdir(granted)).toEqual([]);
});

test("clearing a folder forgets the torrents in it, by whichever name it is called, and none that has files elsewhere", async () => {
  const { granted, downloadDirectory: directory } = await grantFolder();
  await writeFile(join(folder, "seed/other.mp4"), film.subarray(0, 50_000));
  const { magnet } = await seeder.offer(join(folder, "seed/other.mp4"), folder);
  const usual = await manager.addTorrentTask({ source: magnet });
  await reached(usual.id, completed);
  await seeder.limitSpeed(1_000_000);
  const { id } = await manager.addTorrentTask({ source: films.magnet, downloadDirectory: directory });
  const source = `magnet:?xt=urn:btih:${"a".repeat(40)}`;
  const metadata = { name: "", totalSize: 0, files: [] };
  // A third task with no files and nothing saved, which names the granted folder.
  await manager.addTorrentTask({ source, metadata, startNow: false, downloadDirectory: directory });
  await reached(id, ({ downloadedBytes }) => downloadedBytes > 0);

  await manager.clearTorrentTasks(usual.downloadDirectory);
  // All are paused first, which explains the state. The started task stays because its data lies
  // in the granted folder; the third is forgotten although it names that folder too, since it has
  // no files that could be left without a task.
  expect(manager.tasks.peek()).toMatchObject([{ id, state: "paused" }]);
  await seeder.limitSpeed(-1);
  await manager.resumeTorrentTask(id);
  await reached(id, completed);
  // Here the folder is given by its plain path, while the task holds the name that granting
  // answered. Both have to be recognised as one.
  await manager.clearTorrentTasks(granted);
  expect(manager.tasks.peek()).toEqual([]);
});

test("an unplugged drive costs no task, and a folder that was moved is followed", async () => {
  const { granted, downloadDirectory } = await grantFolder();
  const source = await keepTorrentCopy(await readFile(films.path));
  const { id, storageKey } = await manager.addTorrentTask({ source, downloadDirectory });
  const { files } = await reached(id, completed);
  const { index } = files.find(({ isVideo }) => isVideo)!;
  // Renaming the folder makes it unreachable, as pulling out a drive would.
  await rename(granted, `${granted}-unplugged`);
  // Null, yet the record must stay: the task is still completed below, and isn't queued to be
  // fetched again.
  expect(await manager.validateCompletedTorrentFile(id, index)).toBeNull();
  // Refused before the task leaves the list; otherwise its files would return with the drive and
  // belong to nothing.
  await expect(manager.removeTorrentTask(id, { deleteFiles: true })).rejects.toBeInstanceOf(ExplainedError);
  await manager.clearTorrentTasks(downloadDirectory);
  expect(manager.tasks.peek()).toMatchObject([{ id, state: "completed" }]);
  // The copy of the .torrent file stays as long as a task names it as its source.
  expect(await device.platform.files.status(source)).not.toBeNull();

  const usual = join(folder, "public_downloads");
  // The copy keeps the torrent's folder name, which is how the task is found again in the usual
  // folder.
  await cp(join(`${granted}-unplugged`, storageKey), join(usual, storageKey), { recursive: true });
  const moved = join(usual, storageKey, "Films/film.mp4");
  expect(await manager.validateCompletedTorrentFile(id, index)).toBe(moved);
  // Validation has also moved the task itself, so the removal that follows deletes from the new
  // folder.
  expect(manager.tasks.peek()[0]).toMatchObject({ downloadDirectory: usual });
  await manager.removeTorrentTask(id, { deleteFiles: true });
  expect(await readdir(usual)).toEqual([]);
});

test("what fails says why, can be tried again, and holds up nothing else", async () => {
  const damaged = `${device.platform.directories.temporary}/damaged.torrent`;
  // The length in this file is negative, which has to be refused as damage.
  await writeFile(damaged, "d4:infod6:lengthi-5eee");
  await expect(manager.addTorrentTask({ source: damaged })).rejects.toThrow("The torrent file is damaged.");
  await seeder.limitSpeed(500_000);
  const { id, downloadDirectory } = await manager.addTorrentTask({ source: films.magnet });
  await reached(id, ({ downloadedBytes }) => downloadedBytes > 0);
  // The folder is taken away under a running download, and the polling below turns the task's
  // failure into an error.
  await rm(downloadDirectory, { recursive: true });
  await expect(reached(id, completed)).rejects.toThrow("failed: The file or its folder was removed.");
  await writeFile(join(folder, "seed/other.mp4"), film.subarray(0, 50_000));
  const { magnet } = await seeder.offer(join(folder, "seed/other.mp4"), folder);
  // A failed task must not keep its place in the queue, or block others.
  const other = await manager.addTorrentTask({ source: magnet });
  await reached(other.id, completed);
  await seeder.limitSpeed(-1);
  // Resuming puts a failed task back in the queue and clears its message; the folder has to be
  // created again.
  await manager.resumeTorrentTask(id);
  await reached(id, completed);
});

test("a film that the player kept whole is not downloaded again", async () => {
  const metadata = await manager.resolveMetadata(films.magnet);
  const { index } = metadata.files.find(({ isVideo }) => isVideo)!;
  const selectedFileIndexes = new Set([index]);
  // Added by the file's path and streamed by the magnet link, so only the torrent's identity
  // connects the two. The task is never started; the engine's report of a whole file is what
  // completes it.
  const task = await manager.addTorrentTask({ source: films.path, metadata, selectedFileIndexes, startNow: false });
  // The stream saves into the task's folder and subfolder, so the player's copy lies where the
  // task would have put it.
  await engine.startTorrentStream(films.magnet, {
    ...metadataOptions,
    fileIndex: index,
    downloadCompleteTorrents: true,
    downloadDirectory: task.downloadDirectory,
    downloadSubfolder: task.storageKey,
  });
  const { downloadPaths } = await reached(task.id, completed);
  expect((await readFile(downloadPaths.get(index)!)).equals(film)).toBe(true);
  await engine.stopTorrentSession();
});
