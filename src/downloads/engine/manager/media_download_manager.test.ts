/*
 * Drives MediaDownloadManager from end to end against a local server and a test platform whose
 * data lies in a temporary folder. Each test starts with a film of six pieces behind a playlist;
 * close and open within a test stand for the end and the next start of the application on the same
 * dataFolder. Many tests hold back the last three pieces to stop a download at a known point. The
 * work goes on in the background, so results are mostly polled for. Platform, server and manager
 * are module variables, so the tests can't run side by side.
 */
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { send } from "../../../../host/media/testing/served_media.ts";
import { makeTestMedia } from "../../../../host/media/testing/test_media.ts";
import { channelNames, platform } from "../../../platform/index.ts";
import { globalSettings } from "../../../player_kit/settings/global_settings.ts";
import { find } from "../../../services/registry.ts";
import { setLogSink } from "../../../shared/log.ts";
import { selectionFromJson } from "../analysis/media_selection.ts";
import { MediaSourceAnalyzer } from "../analysis/media_source_analyzer.ts";
import { SharedMediaManifestCache } from "../analysis/shared_manifest_cache.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { openDownloadPlatform, servePages } from "../testing/download_world.ts";
import { MediaDownloadManager } from "./media_download_manager.ts";

const pieces = 6;
const storageKey = "lumora.web_media_downloads.v1";

let folder: string;
let dataFolder: string;
let piece: Buffer;
let device: Awaited<ReturnType<typeof openDownloadPlatform>>;
let service: Awaited<ReturnType<typeof servePages>>;
let manager: MediaDownloadManager;

beforeAll(async () => {
  setLogSink(null);
  folder = await mkdtemp(join(tmpdir(), "lumora-manager-"));
  const path = join(folder, "piece.ts");
  // Made once for all tests; every piece address later serves these same bytes.
  await makeTestMedia({ path, seconds: 2, video: { codec: "libx264" }, audio: [{ codec: "aac", language: "spa" }] });
  piece = await readFile(path);
});
afterAll(() => rm(folder, { recursive: true }));

beforeEach(async () => {
  // A folder of its own keeps one test's records and films from the next. It lies inside the
  // shared folder, so the single removal at the end takes it along.
  dataFolder = await mkdtemp(join(folder, "data-"));
  service = await servePages();
  const list = Array.from({ length: pieces }, (_, index) => `#EXTINF:2,\n${index}.ts`).join("\n");
  // The end mark tells that the list is finished; without it a playlist counts as a live one that
  // may still grow.
  service.pages.set("/film.m3u8", `#EXTM3U\n${list}\n#EXT-X-ENDLIST`);
  for (let index = 0; index < pieces; index++) service.pages.set(`/${index}.ts`, piece);
  await open();
});
afterEach(async () => {
  await close();
  await service.close();
});

async function open(): Promise<void> {
  // The platform has to be open before the manager is made, and closed after it is disposed of.
  device = await openDownloadPlatform(dataFolder);
  manager = new MediaDownloadManager();
}

/** As when the application is killed. */
async function close(): Promise<void> {
  manager.dispose();
  await device.close();
}

async function add(path = "/film.m3u8", title = "Mi film"): Promise<MediaDownloadRecord> {
  // A new analyzer with an empty cache for each call, so that every analysis asks the server and
  // none is answered from an earlier one.
  const analyzer = new MediaSourceAnalyzer({ cache: new SharedMediaManifestCache(), gate: null });
  const source = { url: service.url + path, subtitles: [], videoFormat: null, headers: {}, skipSsl: false, title };
  return manager.addDownload(await analyzer.analyzeSource(source), selectionFromJson({}), false);
}

/**
 * New records go to the end of the list, so this is the oldest one. With an empty list it is
 * undefined in spite of the exclamation mark, and the polling checks then simply try again.
 */
const current = () => manager.records.value[0]!;
/**
 * Polls every 20 ms, so a state that passes faster can be missed. Tests that need a running
 * download hold its pieces back first.
 */
const reached = (state: MediaDownloadRecord["state"]) =>
  vi.waitFor(() => expect(current()).toMatchObject({ state }), { interval: 20 });
const workFolders = () => readdir(join(dataFolder, "support/lumora_web_downloads"));
const workFoldersStatus = () => platform().files.status(`${platform().directories.support}/lumora_web_downloads`);
const noWorkFolders = async () => expect(await workFolders()).toEqual([]);
async function completed(): Promise<void> {
  await reached("completed");
  // The completed record is stored before the work folders are deleted, so the state alone doesn't
  // tell that the run is over.
  await vi.waitFor(noWorkFolders);
}

/** How many pieces of the film are put together. */
async function joinedPieces(id: string): Promise<number> {
  const notes = await readFile(join(dataFolder, "support/lumora_web_downloads", id, "video.ts.resume.json"), "utf8");
  // Splitting gives one part more than there are marks: three joined pieces make four parts, and
  // the answer is 3.
  return notes.split('"joined"').length - 1;
}

/** Holds back the last pieces until the answered function is called. */
function holdPieces(): () => void {
  const waiting: (() => void)[] = [];
  let isHeld = true;
  // Pieces 0 to 2 are answered as usual, so a held download comes to exactly three joined pieces
  // and waits there.
  for (let index = 3; index < pieces; index++) {
    service.pages.set(`/${index}.ts`, (request, response) => {
      if (isHeld) waiting.push(() => send(piece)(request, response));
      else send(piece)(request, response);
    });
  }
  return () => {
    // Set before the waiting requests are answered, so that those which come later are served
    // directly.
    isHeld = false;
    for (const answer of waiting) answer();
  };
}

test("a download that the application's end interrupted waits, and goes on with what is there", async () => {
  const release = holdPieces();
  const { id } = await add();
  // Fixes the moment of the interruption: three pieces are joined, and the others can't have
  // arrived.
  await vi.waitFor(async () => expect(await joinedPieces(id)).toBe(3));
  await close();
  release();
  // Forgets the requests made so far, so the check below sees only those after the restart.
  service.asked.length = 0;
  await open();
  await manager.restoreDownloads();
  expect(current()).toMatchObject({ state: "paused", status: "Pausada al cerrar la aplicación", speedBytes: 0 });

  await manager.resumeDownload(id);
  await completed();
  // Neither the playlist nor the first three pieces are asked for: the stored plan and the joined
  // pieces are used. Sorted, because the order of the requests isn't what is tested.
  expect(service.asked.toSorted()).toEqual(["GET /3.ts", "GET /4.ts", "GET /5.ts"]);
  const { outputUri, downloadDirectory, folderName, downloadedBytes, totalBytes } = current();
  expect(outputUri).toBe(join(downloadDirectory, folderName, "Mi film.mp4"));
  expect((await readdir(dirname(outputUri!))).sort()).toEqual([".tarvix_download", "Mi film.mp4"]);
  expect(downloadedBytes).toBe(totalBytes);
  // The address differs only in its query and still counts as the same film.
  await expect(add("/film.m3u8?pass=2")).rejects.toThrow("Este video ya está descargado.");
});

test("a running download stores only how far it is, and a kill costs nothing of that", async () => {
  holdPieces();
  const { id } = await add();
  await reached("downloading");
  const list = () => platform().preferences.getString(storageKey);
  // Waits for the stored list to tell of the running download, and keeps that text to compare with
  // later.
  const before = await vi.waitFor(async () => {
    expect(await list()).toContain('"state":"downloading"');
    return list();
  });
  const progress = () => find("persistentBox").get("lumora.web_media_downloads.progress.v1");
  await vi.waitFor(async () => {
    expect(await joinedPieces(id)).toBe(3);
    expect(current().downloadedBytes).toBeGreaterThan(0);
    // The colon and the comma keep a number from matching inside a longer one: 500 must be found
    // neither in 1500 nor in 5000.
    expect(await progress()).toContain(`:${current().downloadedBytes},`);
  });
  const { downloadedBytes, totalBytes, completedResources, totalResources } = current();
  // The sizes have moved on and were stored, yet the list's text is the same: they went to the
  // progress entry alone.
  expect(await list()).toBe(before);
  await close();
  await open();
  await manager.restoreDownloads();
  const reachedSizes = { downloadedBytes, totalBytes, completedResources, totalResources };
  expect(current()).toMatchObject({ state: "paused", ...reachedSizes });
  await manager.resumeDownload(id);
  // Saving the whole list clears the progress entry, so null tells that the sizes must now be in
  // the list itself.
  await vi.waitFor(async () => expect(await progress()).toBeNull());
  expect(JSON.parse((await list())!)).toMatchObject([reachedSizes]);
});

test("what the user stops stays stopped: paused at once, removed for good", async () => {
  holdPieces();
  const { id } = await add();
  await reached("downloading");
  await manager.pauseAll();
  expect(current()).toMatchObject({ state: "paused", status: "Pausada", error: null });
  await manager.resumeDownload(id);
  // Checked without polling: the record has to be queued as soon as the call has ended.
  expect(current()).toMatchObject({ state: "queued", status: "En cola" });
  // This pause meets a download that is only just queued, the one above met a running one.
  await manager.pauseDownload(id);
  expect(current()).toMatchObject({ state: "paused" });
  await manager.resumeDownload(id);
  await reached("downloading");
  await manager.removeDownload(id, { deleteFiles: true });
  await vi.waitFor(noWorkFolders);
  expect(manager.records.value).toEqual([]);
  // The stored list has to be empty as well, or the entry would come back with the next start.
  expect(await platform().preferences.getString(storageKey)).toBe("[]");
});

test("a download that is removed with its files just as its film is saved leaves nothing", async () => {
  const { id, downloadDirectory, folderName } = await add();
  const { files } = platform();
  // Bound to its object, because the spy takes the method's place and still has to call the real
  // one.
  const createFolder = files.createFolder.bind(files);
  // Two gates set the order: the first tells that saving has reached the film's folder, the second
  // holds it there until the removal is over.
  const [saving, removed] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  vi.spyOn(files, "createFolder").mockImplementation(async (path) => {
    // Only the film's own folder is held back; other folders are created as usual.
    if (path.endsWith(folderName)) {
      saving.resolve();
      await removed.promise;
    }
    return createFolder(path);
  });
  await saving.promise;
  // The removal ends before the film's folder is made, so the run that goes on afterwards has to
  // notice and leave nothing behind.
  await manager.removeDownload(id, { deleteFiles: true });
  removed.resolve();
  await vi.waitFor(noWorkFolders);
  await vi.waitFor(async () => expect(await readdir(downloadDirectory)).toEqual([]));
});

test("no other file is written over; a film that was saved when the application died is not fetched again", async () => {
  const release = holdPieces();
  const { id, downloadDirectory, folderName } = await add();
  await reached("downloading");
  const workFolder = join(dataFolder, "support/lumora_web_downloads", id);
  // Kept aside because completing deletes the work folder; it is needed again below to play the
  // interrupted run.
  const plan = await readFile(join(workFolder, ".download-plan.json"));
  const saved = join(downloadDirectory, folderName);
  await mkdir(saved);
  // A file of the user's under the very name that the film would get.
  await writeFile(join(saved, "Mi film.mp4"), "mine");
  release();
  await completed();
  expect(current().outputUri).toBe(join(saved, "Mi film (2).mp4"));
  expect(await readFile(join(saved, "Mi film.mp4"), "utf8")).toBe("mine");

  const [stored] = JSON.parse((await platform().preferences.getString(storageKey))!);
  // Puts the record back to the moment when the film was written but the completion not yet
  // stored.
  await platform().preferences.setString(storageKey, JSON.stringify([{ ...stored, state: "muxing" }]));
  await close();
  // Only the plan is put back, without any pieces: a run that doesn't recognise the saved film
  // would have to ask the server.
  await mkdir(workFolder);
  await writeFile(join(workFolder, ".download-plan.json"), plan);
  await open();
  await manager.restoreDownloads();
  service.asked.length = 0;
  await manager.resumeDownload(id);
  await completed();
  expect(service.asked).toEqual([]);
  expect(current().outputUri).toBe(join(saved, "Mi film (2).mp4"));
  // The user's file and the film; a second copy of the film would make three.
  expect(await readdir(saved)).toHaveLength(2);
});

test("a film goes into a folder that the user granted, and leaves nothing there when it is deleted", async () => {
  const granted = await mkdtemp(join(folder, "granted-"));
  // The grant answers with an address instead of a path, which is why outputUri is expected to
  // begin with "content:".
  const uri = await platform().channel(channelNames.folders).invoke("grant", { path: granted, use: "downloads" });
  await globalSettings.save({ ...globalSettings.configuration.peek(), downloadDirectory: uri });
  try {
    const { id, folderName } = await add();
    await completed();
    expect(current()).toMatchObject({ outputUri: expect.stringMatching(/^content:/), outputFileName: "Mi film.mp4" });
    expect((await readdir(join(granted, folderName))).sort()).toEqual([".tarvix_download", "Mi film.mp4"]);
    await manager.removeDownload(id, { deleteFiles: true });
    // The film's folder and the marker file in it have to go too, not just the film.
    expect(await readdir(granted)).toEqual([]);
  } finally {
    // The settings are shared, so without this reset later tests would save into the granted
    // folder.
    await globalSettings.reset();
  }
});

test("an unplugged drive costs no film: entries that want it deleted stay, and nothing is saved in its place", async () => {
  const drive = await mkdtemp(join(folder, "drive-"));
  const [films, unplugged] = [join(drive, "Films"), join(folder, "unplugged")];
  await mkdir(films);
  const uri = await platform().channel(channelNames.folders).invoke("grant", { path: films, use: "downloads" });
  await globalSettings.save({ ...globalSettings.configuration.peek(), downloadDirectory: uri });
  try {
    const { id, folderName } = await add();
    await completed();
    // Only after the first film is complete, so that just the second download is held.
    const release = holdPieces();
    service.pages.set("/other.m3u8", service.pages.get("/film.m3u8")!);
    const other = await add("/other.m3u8", "Otra");
    const state = () => manager.records.value.find((record) => record.id === other.id)?.state;
    await vi.waitFor(() => expect(state()).toBe("downloading"));
    // Renaming the folder plays the unplugged drive: the films still exist, but not where the
    // records look for them.
    await rename(films, unplugged);
    release();
    // Given ten seconds, as the failure comes only after the remaining pieces are fetched and put
    // together.
    await vi.waitFor(() => expect(state()).toBe("failed"), 10_000);
    expect(manager.records.value[1]!.error).toBe("No se pudo guardar el video en la carpeta de descargas.");
    for (const record of [id, other.id]) {
      const removed = manager.removeDownload(record, { deleteFiles: true });
      await expect(removed).rejects.toThrow("La carpeta de descargas no está disponible.");
    }
    // Both entries stay, because the whole folder is out of reach and that doesn't prove a film
    // deleted.
    await manager.forgetRemovedDownloads();
    expect(manager.records.value).toHaveLength(2);
    // Nothing may create the missing folder again, or a film would land beside the place where the
    // drive's folder belongs.
    expect(await readdir(drive)).toEqual([]);
    // Without the wish to delete files the entry can go even while the folder is away.
    await manager.removeDownload(other.id, { deleteFiles: false });

    await rename(unplugged, films);
    // Now the folder is there and only the film is missing, so this time its entry is forgotten.
    await rm(join(films, folderName), { recursive: true });
    await manager.forgetRemovedDownloads();
    expect(manager.records.value).toEqual([]);
  } finally {
    await globalSettings.reset();
  }
});

test("a film that came along to another home folder plays and is deleted there; a lost one can be fetched again", async () => {
  const { id, folderName, downloadDirectory } = await add();
  await completed();
  const text = (await platform().preferences.getString(storageKey))!;
  // Changes the stored paths and leaves the files where they are, as if the records had been
  // written under another home folder.
  await platform().preferences.setString(storageKey, text.replaceAll(downloadDirectory, "/home/before/Downloads"));
  await close();
  await open();
  await manager.restoreDownloads();
  const outputUri = join(downloadDirectory, folderName, "Mi film.mp4");
  // Polled, as the corrected paths may show up only some time after the restoring.
  await vi.waitFor(() => expect(current()).toMatchObject({ downloadDirectory, outputUri }));
  await expect(add()).rejects.toThrow("Este video ya está descargado.");

  await rm(outputUri);
  const again = await add();
  // The entry of the lost film stays, and the new download stands after it under an id of its own.
  expect(manager.records.value.map((record) => record.id)).toEqual([id, again.id]);
  await manager.removeDownload(again.id, { deleteFiles: true });
  await manager.removeDownload(id, { deleteFiles: true });
  expect(await readdir(downloadDirectory)).toEqual([]);
});

test("a download that came along unfinished to another home folder is saved there", async () => {
  const release = holdPieces();
  const { id } = await add();
  await vi.waitFor(async () => expect(await joinedPieces(id)).toBe(3));
  await close();
  const before = dataFolder;
  // Changed before open is called, since the platform is opened on whatever folder this variable
  // names.
  dataFolder = `${before}-moved`;
  await rename(before, dataFolder);
  release();
  await open();
  await manager.restoreDownloads();
  await manager.resumeDownload(id);
  await completed();
  expect(current().outputUri).toBe(
    join(dataFolder, "public_downloads/downloads_Lumora", current().folderName, "Mi film.mp4"),
  );
  // Paths from before the move must not bring the old folder back to life.
  expect(await readdir(folder)).not.toContain(basename(before));
});

test("a failure names its reason and leaves no film; trying again asks the server anew", async () => {
  // A web page in place of a piece, as a server might send it once a login has run out.
  service.pages.set("/4.ts", "<!doctype html><title>Log in</title>");
  const { id } = await add();
  await reached("failed");
  expect(current()).toMatchObject({ status: "Falló", error: "El servidor no entregó un video.", outputUri: null });
  expect(await readdir(current().downloadDirectory)).toEqual([]);
  service.pages.set("/4.ts", piece);
  service.asked.length = 0;
  await manager.resumeDownload(id);
  await completed();
  // The failed transfer made the run forget its stored plan, so the playlist is asked for again,
  // unlike after a mere interruption.
  expect(service.asked).toContain("GET /film.m3u8");
});

test.each([
  ["a film", { "content-length": 10_000_000 }],
  ["a film of unknown length", {}],
])("%s that can't go on still tells what there is of it", async (_, length) => {
  service.pages.set("/film.mp4", ({ method }, response) => {
    response.writeHead(200, { ...length, etag: '"1"' });
    // The response to a GET is never ended: 500,000 bytes arrive and the download then stands
    // still at a known size.
    if (method === "HEAD") response.end();
    else response.write(Buffer.alloc(500_000, piece));
  });
  const { id } = await add("/film.mp4");
  await vi.waitFor(() => expect(current().downloadedBytes).toBe(500_000));
  await manager.pauseDownload(id);
  // From now on the address leads nowhere, so the resumed download has to fail.
  service.pages.delete("/film.mp4");
  const shown = new Set<number>();
  // A subscriber is called at once and again on each change, so the set holds every size that was
  // shown. Even a short drop to 0 would add a second value and fail the check.
  const stop = manager.records.subscribe(([record]) => void shown.add(record!.downloadedBytes));
  await manager.resumeDownload(id);
  await reached("failed");
  stop();
  expect([...shown]).toEqual([500_000]);
});

test("a download whose address ran out goes on when the film is chosen again", async () => {
  const list = service.pages.get("/film.m3u8") as string;
  let pass = "1";
  // The pass is compared at each request, so changing the variable is enough to make the old
  // address run out.
  service.pages.set("/film.m3u8", (request, response) => {
    if (request.url?.endsWith(`pass=${pass}`)) send(Buffer.from(list))(request, response);
    else response.writeHead(403).end();
  });
  const { id } = await add("/film.m3u8?pass=1");
  // Changed once the analysis is done, so the download itself comes with the old pass and gets a
  // 403.
  pass = "2";
  await reached("failed");
  expect(current().error).toBe("El servidor rechazó la descarga.");
  // Refused as a new entry, yet it has to leave the new address with the old one: the old pass
  // stays refused, and still the resume below must complete.
  await expect(add("/film.m3u8?pass=2")).rejects.toThrow("Usa Reintentar");
  await manager.resumeDownload(id);
  await completed();
});

test.each<[string, (plan: Record<string, unknown>) => unknown]>([
  ["leads out of its folder", (plan) => ({ ...plan, outputPath: `${dataFolder}/support/stolen.mp4` })],
  ["is no plan", () => "{"],
  ["belongs to another download", (plan) => ({ ...plan, taskId: "other" })],
])("a stored plan that %s is made anew", async (_, change) => {
  const release = holdPieces();
  const { id } = await add();
  await reached("downloading");
  // Paused first, so that no run is at work with the plan while it is changed.
  await manager.pauseDownload(id);
  const path = join(dataFolder, "support/lumora_web_downloads", id, ".download-plan.json");
  const changed = change(JSON.parse(await readFile(path, "utf8")));
  // A string is written as it stands, so "{" ends up as broken JSON; a changed plan is written as
  // proper JSON.
  await writeFile(path, typeof changed === "string" ? changed : JSON.stringify(changed));
  release();
  await manager.resumeDownload(id);
  await completed();
  // The first case points one level above the work folders, and nothing may have been written
  // there.
  expect(await readdir(join(dataFolder, "support"))).not.toContain("stolen.mp4");
});

test("a stored record that can't be read costs neither the others nor any work", async () => {
  holdPieces();
  const { id } = await add();
  await reached("downloading");
  await manager.pauseDownload(id);
  // Waits until the pause is stored as well, since this text is the pattern for the records below.
  const [good] = await vi.waitFor(async () => {
    const stored = JSON.parse((await platform().preferences.getString(storageKey))!);
    expect(stored).toMatchObject([{ state: "paused" }]);
    return stored;
  });
  // An id and a folder name that lead elsewhere, an unknown state, and a value that is no record
  // at all.
  const bad = [{ ...good, id: "../other" }, { ...good, folderName: "media_/../x" }, { ...good, state: "lost" }, 5];
  await platform().files.createFolder(`${platform().directories.support}/lumora_web_downloads/other`);
  // The last record has just an unreadable size. It is kept with a total of 0, while the four
  // before it are dropped.
  await platform().preferences.setString(storageKey, JSON.stringify([...bad, { ...good, totalBytes: "x" }]));
  await close();
  await open();
  await manager.restoreDownloads();
  expect(manager.records.value).toMatchObject([{ id, state: "paused", totalBytes: 0 }]);
  // Unneeded folders are looked for in the background: by then they would be gone
  for (let call = 0; call < 50; call++) await workFoldersStatus();
  // The folder "other" belongs to no record that could be read, but it may belong to one of the
  // unreadable ones, so it has to stay.
  expect((await workFolders()).sort()).toEqual([id, "other"].sort());
});
