/*
 * Drives the engine against a host core and a seeder in one temporary folder, and fetches the
 * stream's address to compare its bytes with a random film. One engine, core and platform serve
 * the whole run, set up in beforeAll and closed in afterAll. State therefore carries over: a test
 * that leaves a session running changes what the next one sees, so each ends with none, by a stop,
 * a failed start or a cleared cache.
 */
import { randomBytes } from "node:crypto";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Seeded, Seeder } from "../../../host/core/torrents/testing/seeder.ts";
import { createHostCore, type NativeCore } from "../../../host/host_core.ts";
import { readSettings } from "../../../host/settings.ts";
import { appCoreSignalHandlers, attachPlayerSignalHandlers, startNativeCore } from "../../core_bridge/index.ts";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import type { TarvixTorrentDownloadStatus, TarvixTorrentProgress } from "../../shared/torrent_status.ts";
import { NativeTorrentEngine } from "./native_torrent_engine.ts";
import { metadataOptions, type TorrentStreamOptions } from "./stream_options.ts";

const film = randomBytes(5_000_000);
const options: TorrentStreamOptions = { ...metadataOptions, initialBuffer: 100_000 };

let folder: string;
let unplugged: string;
let seeder: Seeder;
let films: Seeded;
let core: NativeCore;
let started: TestPlatform;
let engine: NativeTorrentEngine;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-torrents-"));
  unplugged = join(folder, "public_downloads/unplugged");
  await mkdir(join(folder, "Films"));
  await writeFile(join(folder, "Films/film.mp4"), film);
  // These three lines take 2, 30 and 6 bytes. The metadata test expects the sum, 38, so changing
  // the text means changing that number too.
  await writeFile(join(folder, "Films/film.en.srt"), "1\n00:00:01,000 --> 00:00:02,000\nHello\n");
  seeder = new Seeder();
  core = createHostCore({
    settings: { ...readSettings(), engineUrl: "", torrentPeers: "thisMachine" },
    dataFolder: folder,
    supportFolder: join(folder, "support"),
    // The core is needed to create the platform, and the platform to answer these calls. The
    // closures read `started` only when called, which must not happen before createTestPlatform
    // has resolved.
    resolvePath: (path) => started.host.resolvePath(path),
    pathOfHandle: (handle) => started.host.pathOfHandle(handle),
    versionCode: 1,
    log: () => {},
  });
  started = await createTestPlatform({ dataDir: folder, core });
  setPlatform(started.platform);
  setLogSink(null);
  const handlers = appCoreSignalHandlers();
  attachPlayerSignalHandlers(handlers);
  await startNativeCore(handlers);
  films = await seeder.offer(join(folder, "Films"), started.platform.directories.temporary);
  engine = new NativeTorrentEngine({
    publicDownloadDirectory: async () => join(folder, "public_downloads"),
    async resolveDownloadDirectory(requested) {
      // Fails for this one folder, as a drive that isn't there would. Other requests pass through,
      // and null falls back to public_downloads.
      if (requested === unplugged) throw new Error("The download folder is missing.");
      return requested ?? join(folder, "public_downloads");
    },
    isSafStoragePath: (path) => path.startsWith("content://"),
    prepareSafDownloadTarget: async () => null,
  });
});

afterAll(async () => {
  await started.close();
  await core.close();
  // The seeder reads from the temporary folder, so the folder is deleted only after everything
  // that uses it is closed.
  seeder.close();
  setPlatform(null);
  await rm(folder, { recursive: true });
});

const read = async (url: string) => Buffer.from(await (await fetch(url)).arrayBuffer());

test("a torrent streams, is joined by its owner alone, and leaves nothing running", async () => {
  const states = new Set<string>();
  const start = engine.startTorrentStream(films.magnet, options, { onProgress: ({ state }) => states.add(state) });
  const url = await start;
  expect((await read(url)).equals(film)).toBe(true);
  // The set also takes in other states, such as buffering, and arrayContaining lets them pass,
  // since whether they show up depends on timing.
  expect([...states]).toEqual(expect.arrayContaining(["resolvingMetadata", "initializing", "ready"]));
  expect(engine.sessionOwner.value).toBe("player");
  // The session was started from the magnet. Joining by films.path works because sessions are
  // compared by torrent and not by the text of the source.
  expect(await engine.joinTorrentStream(films.path)).toBe(url);
  expect(await engine.joinTorrentStream(films.path, options)).toBe(url);
  // A single different option changes the options key, so the running session doesn't suit this
  // caller. Passing no options, as above, skips that comparison.
  expect(await engine.joinTorrentStream(films.path, { ...options, lookAhead: 1 })).toBeNull();
  expect(await engine.joinTorrentStream(films.path, options, "cast")).toBeNull();
  const place = { position: 1000, duration: 60_000 };
  // A buffer of 0 bytes is allowed; only negative sizes are refused. The same call answers false
  // at the end, when no session has an address.
  expect(await engine.prepareTorrentEngineSwitch(0, place, 2000)).toBe(true);
  // The wrong owner gets false and the session goes on, which the next line proves by still
  // finding it to stop.
  expect(await engine.stopTorrentSessionIfOwned(films.path, place, "cast")).toBe(false);
  expect(await engine.stopTorrentSessionIfOwned(films.path, place)).toBe(true);
  expect([engine.sessionOwner.value, (await fetch(url)).status]).toEqual([null, 404]);
  expect(await engine.prepareTorrentEngineSwitch(0, place, 2000)).toBe(false);
});

test("the newest start wins", async () => {
  // Both calls raise the request count before their first await, so the first sees 2 instead of
  // its own 1 when its turn comes. The other wording belongs to a start whose session was already
  // open when it was stopped.
  const first = engine.startTorrentStream(films.magnet, options);
  const second = engine.startTorrentStream(films.magnet, options);
  await expect(first).rejects.toThrow(
    /^Torrent startup (superseded by a newer playback request|cancelled because playback was closed)\.$/,
  );
  expect((await read(await second)).equals(film)).toBe(true);
  await engine.stopTorrentSession();
});

test("counting peers changes no state", async () => {
  const counted = Promise.withResolvers<void>();
  const states = new Set<string>();
  // Opening a session publishes noTorrentPeers before any progress is told. Waiting until a state
  // was seen skips that and resolves on counts that come after real progress.
  const stopListening = engine.listen({ onPeerStats: () => states.size > 0 && counted.resolve() });
  const onProgress = ({ state }: TarvixTorrentProgress) => states.add(state);
  const start = engine.startTorrentStream(`magnet:?xt=urn:btih:${"2".repeat(40)}`, options, { onProgress });
  // The stop below rejects this start while nothing awaits it. Without a handler that would count
  // as an unhandled rejection and fail the run.
  start.catch(() => {});
  await counted.promise;
  stopListening();
  await engine.stopTorrentSession();
  // Compares the whole set, so a "peerStats" entry would fail here: the engine must repeat the
  // last real state when only peers were counted.
  expect([...states]).toEqual(["resolvingMetadata"]);
});

test("bad starts fail with their reason", async () => {
  const fails = (source: string, more: Partial<TorrentStreamOptions>, owner = "player") =>
    expect(engine.startTorrentStream(source, { ...options, ...more }, { owner })).rejects;
  // Options and owner are checked before the request is counted, so these two calls never touch a
  // session.
  await fails(films.path, { maxTotalCache: 1 }).toThrow("Invalid torrent streaming options");
  await fails(films.path, {}, "  ").toThrow("Cannot be empty");
  await fails(`magnet:?xt=urn:btih:${"1".repeat(40)}`, { metadataTimeout: 50 }).toThrow(
    "Timed out while resolving torrent metadata.",
  );
  await expect(engine.resolveTorrentMetadata("  ")).rejects.toThrow("A torrent source is required.");
  // The start that timed out had opened a session with an owner. Null shows that its failure also
  // stopped that session.
  expect(engine.sessionOwner.value).toBeNull();
});

test("the contents of a torrent are read while a film streams", async () => {
  const url = await engine.startTorrentStream(films.magnet, options);
  const { name, files } = await engine.resolveTorrentMetadata(films.magnet);
  // The default sort compares the rows as text, so "Films/film.en.srt" comes before
  // "Films/film.mp4" whatever the order in the torrent.
  const found = files.map(({ name, length, isVideo, isSubtitle }) => [name, length, isVideo, isSubtitle]);
  expect([name, ...found.sort()]).toEqual([
    "Films",
    ["Films/film.en.srt", 38, false, true],
    ["Films/film.mp4", film.length, true, false],
  ]);
  // Reads the stream after the metadata job has ended, to show that ending the job left the
  // session alone.
  expect((await read(url)).equals(film)).toBe(true);
  await engine.stopTorrentSession();
  const nowhere = `magnet:?xt=urn:btih:${"1".repeat(40)}`;
  await expect(engine.resolveTorrentMetadata(nowhere, 50)).rejects.toThrow(
    "Timed out while resolving torrent metadata.",
  );
});

test("a film plays also while the drive for its whole copy is unplugged", async () => {
  const whole = { ...options, downloadCompleteTorrents: true, downloadDirectory: unplugged };
  const url = await engine.startTorrentStream(films.magnet, whole);
  expect((await read(url)).equals(film)).toBe(true);
  // Must be read before the stop, which sets the last download status back to null.
  expect(engine.lastDownloadStatus).toMatchObject({
    state: expect.stringContaining("The download folder is missing."),
  });
  await engine.stopTorrentSession();
  expect(await started.platform.files.status(unplugged)).toBeNull();
});

test("a whole copy and a background download end in the same finished file", async () => {
  const { files } = await engine.resolveTorrentMetadata(films.magnet);
  const copied = Promise.withResolvers<TarvixTorrentDownloadStatus>();
  const stopListening = engine.listen({
    onDownloadStatus: (status) => status.state === "complete" && copied.resolve(status),
  });
  await engine.startTorrentStream(films.magnet, { ...options, downloadCompleteTorrents: true });
  // Uses the storage key as folder name, which the stream also falls back to when no subfolder is
  // set, so both downloads aim at the same place. The job id holds characters that can't stay as
  // they are in a folder name.
  const download = {
    ...options,
    jobId: "../x y",
    source: films.magnet,
    downloadDirectory: null,
    folderName: await engine.torrentStorageKey(films.magnet),
    files: files.filter(({ isVideo }) => isVideo),
    onStatus() {},
    onPeerStats() {},
  };
  const [status] = (await engine.startBackgroundTorrentDownload(download)).values();
  expect((await copied.promise).path).toBe(status!.path);
  expect((await readFile(status!.path!)).equals(film)).toBe(true);
  stopListening();

  // The stream is still open, so its cache survives even a limit of 0. Clearing stops the session
  // first, which is why the last prune finds nothing left.
  expect(await engine.pruneTorrentCacheToLimit(0)).toBeGreaterThan(0);
  expect(await engine.clearTorrentCache()).toBeGreaterThan(0);
  expect(await engine.pruneTorrentCacheToLimit(0)).toBe(0);
});
