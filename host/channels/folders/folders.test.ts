/*
 * Drives the player and folders channels of a test platform against real files in a temporary user
 * folder. A test usually grants a folder first and hands the name it gets back to later calls,
 * then compares their answers with what lies on the disk. Every test starts with a new folder and
 * platform, so grants don't carry over between tests. The last two tests start further platforms
 * over one data folder to see what outlives a restart.
 */
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  stat,
  symlink,
  truncate,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { channelNames, type MethodChannel } from "../../../src/platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../src/platform/testing/index.ts";

/**
 * All four are set anew before each test, so a test may delete or rename what lies below the user
 * folder.
 */
let user: string;
let started: TestPlatform;
let player: MethodChannel<typeof channelNames.player>;
let folders: MethodChannel<typeof channelNames.folders>;

beforeEach(async () => {
  // The system's temporary folder may itself lie behind a link. Grants keep real paths, so without
  // realpath the comparisons with join(user, ...) would fail there.
  user = await realpath(await mkdtemp(join(tmpdir(), "lumora-user-")));
  await mkdir(join(user, "Films"));
  // A hidden folder with a file in it: the target of the link and of the copy that must be refused
  // below.
  await mkdir(join(user, ".keys"));
  await writeFile(join(user, ".keys/secret"), "secret");
  // userFolders sets where browsing may begin. It grants nothing by itself, which the library and
  // playing tests rely on.
  started = await createTestPlatform({ settings: { userFolders: [user] } });
  player = started.platform.channel(channelNames.player);
  folders = started.platform.channel(channelNames.folders);
});

afterEach(async () => {
  // The platform is closed before its folder goes. The rm has no force, so it fails if a test
  // leaves the user folder missing.
  await started.close();
  await rm(user, { recursive: true });
});

test("the user's folders can be looked through and granted, hidden ones and links out can't", async () => {
  // Only Windows heeds the type; a junction needs no special rights there, unlike a symbolic link.
  await symlink(join(user, ".keys"), join(user, "Films/link"), "junction");
  // Nothing at or above /etc belongs to the user, so the answer is the start: no path, nothing to
  // choose, and the user's folders as entries.
  const start = await folders.invoke("browse", { path: "/etc", show: "folders", orAbove: true });
  expect(start).toMatchObject({ path: null, canChoose: false, entries: [{ path: user }] });
  const inside = await folders.invoke("browse", { path: user, show: "folders", orAbove: false });
  expect(inside).toMatchObject({ canChoose: true, entries: [{ name: "Films", isFolder: true }] });
  // The last path is put together without join, which would resolve the dots before the host sees
  // them. It leads to a neighbour of the user folder.
  for (const path of ["/etc", join(user, ".keys"), join(user, "Films/link"), `${user}/Films/../../x`]) {
    // The second argument of expect names the path in the message when one of the loop fails.
    await expect(folders.invoke("grant", { path, use: "downloads" }), path).rejects.toMatchObject({
      code: "forbidden",
    });
  }
});

test("choosing begins at the nearest folder that is there; one that can't be opened says so", async () => {
  // Shows in the "media" view below but not in the "folders" view, whose entries stay empty.
  await writeFile(join(user, "Films/a.torrent"), "");
  const gone = join(user, "Films/gone/deeper");
  const uri = await folders.invoke("grant", { path: join(user, "Films"), use: "downloads" });
  const view = { path: join(user, "Films"), parent: user, canChoose: true };
  // Two missing levels as a plain path, and one below a granted name: both climb to Films, and the
  // answer carries the real path in either case.
  for (const path of [gone, `${uri}/gone`]) {
    expect(await folders.invoke("browse", { path, show: "folders", orAbove: true })).toEqual({ ...view, entries: [] });
  }
  const media = await folders.invoke("browse", { path: join(user, "Films"), show: "media", orAbove: false });
  expect(media.entries).toMatchObject([{ name: "a.torrent", isFolder: false }]);
  // Without orAbove there is no climbing, so a missing folder and a foreign one both reject.
  for (const path of [gone, "/etc"]) {
    await expect(folders.invoke("browse", { path, show: "folders", orAbove: false }), path).rejects.toThrow();
  }
  // With the user folder itself gone, climbing finds nothing that may be shown and ends at the
  // start, where path is null.
  await rm(user, { recursive: true });
  expect(await folders.invoke("browse", { path: gone, show: "folders", orAbove: true })).toMatchObject({ path: null });
  // Made again for afterEach, whose rm would reject on a missing folder.
  await mkdir(user);
});

test("a download goes into a granted folder, under its number, and is found again", async () => {
  const directory = await folders.invoke("grant", { path: join(user, "Films"), use: "downloads" });
  const folderName = "media_Film_12345678";
  const place = { directory, folderName };
  expect(directory).toMatch(/^content:\/\//);
  expect(await folders.invoke("locate", { uri: directory })).toBe(join(user, "Films"));
  expect(await player.invoke("hasDownloadDirectoryAccess", { directory })).toBe(true);
  // A plain path is no granted name, so it counts as no access instead of raising an error.
  expect(await player.invoke("hasDownloadDirectoryAccess", { directory: "/storage/x" })).toBe(false);

  const prepare = { ...place, targetFileName: "a/Film.mkv", reuseIncomplete: true };
  const { fd, documentUri } = (await player.invoke("prepareSafDownloadTarget", prepare))!;
  // The handle stands for the folder of the download, not for the target file: the test makes "a"
  // and the film below it itself, as a downloader would.
  const written = started.host.pathOfHandle(fd)!;
  expect(written).toBe(join(user, "Films", folderName));
  await mkdir(join(written, "a"));
  await writeFile(join(written, "a/Film_incompleted.mkv"), "film");
  // An unfinished file alone doesn't make a completed download.
  expect(await player.invoke("findCompletedSafDownload", place)).toBeNull();
  const finish = (fileName: string) => player.invoke("finalizeSafDownloadTarget", { documentUri, fileName });
  // Finishing under the unfinished name gives back the name of the folder. The final name is
  // refused until the rename below has put a file there.
  expect(await finish("a/Film_incompleted.mkv")).toBe(documentUri);
  await expect(finish("a/Film.mkv")).rejects.toMatchObject({ code: "not_found" });
  await rename(join(written, "a/Film_incompleted.mkv"), join(written, "a/Film.mkv"));
  // The leading "../" must not lead out of the download: this uri has to equal the one that
  // a/Film.mkv resolves to below.
  const uri = await finish("../a/Film.mkv");

  // The application's own temporary folder is a permitted source for copies; the user's hidden
  // file, tried next, is not.
  const sourcePath = `${started.platform.directories.temporary}/s`;
  await started.platform.files.write(sourcePath, "text");
  const copied = await player.invoke("copyFileToSafDirectory", { ...place, relativePath: "a/Film.es.srt", sourcePath });
  expect(await started.platform.files.readText(copied)).toBe("text");
  const theft = { ...place, relativePath: "x", sourcePath: join(user, ".keys/secret") };
  await expect(player.invoke("copyFileToSafDirectory", theft)).rejects.toMatchObject({ code: "forbidden" });

  // The film holds "film", four bytes, so an expected size of 4 finds it and 5 finds nothing.
  const wanted = { ...place, fileName: "a/Film.mkv", preferredUri: "" };
  expect(await player.invoke("resolveSafDownloadFile", { ...wanted, expectedSize: 4 })).toBe(uri);
  expect(await player.invoke("resolveSafDownloadFile", { ...wanted, expectedSize: 5 })).toBeNull();
  // Names count from the folder of the film, hence no "a/" in front.
  expect(await player.invoke("discoverMediaSubtitles", { uri, name: "Film" })).toMatchObject([{ name: "Film.es.srt" }]);
  const save = (content: string) =>
    player.invoke("saveSubtitleBesideMedia", { mediaUri: uri, fileName: "t/Film.en.srt", content });
  // The awaits run one after the other, so "other" meets the file with "new" and moves on to the
  // name with (2). The first file keeps its content, as the read below shows.
  expect([await save("new"), await save("other")]).toEqual([
    expect.stringMatching(/en\.srt$/),
    expect.stringMatching(/en \(2\)\.srt$/),
  ]);
  expect(await readFile(join(user, "Films", folderName, "a/t/Film.en.srt"), "utf8")).toBe("new");
});

test("only folders of downloads are measured and deleted", async () => {
  const directory = await folders.invoke("grant", { path: join(user, "Films"), use: "downloads" });
  const managed = [`source_${"a".repeat(64)}`, "torrent_Big Show_0123456789ab", `btih_${"b".repeat(40)}`];
  // The last one has the shape of a download's name but was made by the user, so the name alone
  // must not decide what is deleted.
  const foreign = ["source_code", "mine", "media_fotos_20240101", "torrent_pelis_0123456789ab"];
  const sourcePath = `${started.platform.directories.temporary}/s`;
  await started.platform.files.write(sourcePath, "x".repeat(4096));
  for (const name of foreign) {
    await mkdir(join(user, "Films", name));
    await writeFile(join(user, "Films", name, "x"), "x".repeat(4096));
  }
  // Also a download that found a folder of its name
  for (const folderName of [...managed, foreign[3]!]) {
    await player.invoke("copyFileToSafDirectory", { directory, folderName, relativePath: "a/y", sourcePath });
  }
  const size = await player.invoke("getSafManagedDownloadSize", { directory });
  // Each of the three managed folders holds a copy as large as this file. Blocks count 512 bytes
  // each, so the sum is what the disk gives up, not the length.
  expect(size).toBe(3 * (await stat(join(user, "Films/mine/x"))).blocks * 512);
  // Keeping two of three frees one third; the next call keeps none and frees the other two.
  const keep = managed.slice(1);
  expect(await player.invoke("clearSafManagedDownloads", { directory, keep })).toBe(size / 3);
  expect(await player.invoke("clearSafManagedDownloads", { directory })).toBe((size / 3) * 2);
  expect(await player.invoke("getSafManagedDownloadSize", { directory })).toBe(0);
  for (const name of foreign) expect((await stat(join(user, "Films", name, "x"))).size, name).toBe(4096);
  // The first has no prefix of a download. The others have one but carry slashes, and
  // "btih_/../.." below Films would be the user folder itself.
  for (const folderName of ["mine", "media_../mine", "btih_/../.."]) {
    const deleted = player.invoke("deleteSafTorrentDownload", { directory, folderName });
    await expect(deleted, folderName).rejects.toMatchObject({ code: "forbidden" });
  }
  // A name with an unknown id gets its own code here, not "forbidden".
  const lost = player.invoke("getSafManagedDownloadSize", { directory: "content://lumora/none" });
  await expect(lost).rejects.toMatchObject({ code: "saf_permission_required" });
});

test("the library shows the media of approved folders", async () => {
  await mkdir(join(user, "Films/Series"));
  await writeFile(join(user, "Films/Series/one.MKV"), "1");
  await mkdir(join(user, "Films/.bin"));
  // Each is left out for another reason: no media type, an unfinished name, a hidden folder above
  // it. The capitals of one.MKV don't matter.
  for (const name of ["notes.txt", "two_incompleted.mkv", ".bin/old.mkv"])
    await writeFile(join(user, "Films", name), "1");
  expect(await player.invoke("queryMediaLibrary")).toEqual([]);
  await folders.invoke("grant", { path: join(user, "Films"), use: "media" });
  const [film, ...others] = await player.invoke("queryMediaLibrary");
  // relativePath begins with the granted folder's own name and ends with a slash.
  expect(film).toMatchObject({ name: "one.MKV", kind: "video", relativePath: "Films/Series/", sizeBytes: 1 });
  expect(others).toEqual([]);
  expect(await started.host.resolvePath(film!.uri)).toBe(join(user, "Films/Series/one.MKV"));
  const { cache } = started.platform.directories;
  // The path doesn't exist yet, and still gets an answer.
  expect(await player.invoke("getFreeDiskSpace", { path: `${cache}/not/yet` })).toBeGreaterThan(0);
});

test.skipIf(process.platform === "win32")("files with holes count what they take", async () => {
  const { cache } = started.platform.directories;
  await writeFile(`${cache}/holes`, "");
  // Gives a length of 1e9 bytes without writing any, so few blocks are taken. Windows is skipped
  // because allocatedSize falls back to the length there.
  await truncate(`${cache}/holes`, 1e9);
  expect(await player.invoke("getAllocatedPathSize", { path: cache })).toBeLessThan(1e6);
});

test.skipIf(process.platform === "win32")("a backslash is a letter like others in the names of files", async () => {
  await writeFile(join(user, "Films/AC\\DC.mkv"), "1");
  await folders.invoke("grant", { path: join(user, "Films"), use: "media" });
  const [film] = await player.invoke("queryMediaLibrary");
  // In the uri the backslash is %5C, and decoding must give one file name, not a folder AC. On
  // Windows it would separate folders.
  expect(await started.host.resolvePath(film!.uri)).toBe(join(user, "Films/AC\\DC.mkv"));
});

test("what the user chose may be played, wherever it lies, and nothing beside it", async () => {
  const [film, other] = [join(user, "Films/film.mkv"), join(user, "Films/other.mkv")];
  for (const path of [film, other]) await writeFile(path, "1");
  await folders.invoke("grant", { path: film, use: "file" });
  const mayRead = (path: string) => started.host.mayRead(path);
  // The other film lies in a user folder too, but being open to browsing doesn't make it readable.
  expect(await Promise.all([film, other, "/etc/passwd"].map(mayRead))).toEqual([true, false, false]);
  // The application's own cache needs no grant, even for a file that isn't there.
  expect(await mayRead(`${started.platform.directories.cache}/film.mkv`)).toBe(true);
  await folders.invoke("revoke", { path: film, use: "file" });
  expect(await mayRead(film)).toBe(false);
});

test("a download folder whose drive is unplugged is not made on the disk beneath, and serves again with it", async () => {
  const drive = join(user, "drive");
  const start = async (downloadFolder: string) => {
    // The shared data folder lets a later start know what an earlier one used.
    const host = await createTestPlatform({ dataDir: join(user, "data"), settings: { downloadFolder } });
    const channel = host.platform.channel(channelNames.player);
    return { ...host, find: () => channel.invoke("getPublicDownloadDirectory", { folderName: "downloads_Lumora" }) };
  };
  const first = await start(join(drive, "Films"));
  const directory = await first.find();
  await first.close();
  // An empty folder in place of the drive is what a mount point looks like once its drive is gone.
  await rename(drive, `${drive}-unplugged`);
  await mkdir(drive);

  const next = await start(join(drive, "Films"));
  // The same answer as before, yet nothing may be created in the empty folder.
  expect(await next.find()).toBe(directory);
  expect(await readdir(drive)).toEqual([]);
  await rm(drive, { recursive: true });
  await rename(`${drive}-unplugged`, drive);
  // The same running platform must serve the drive again, without a restart.
  expect(await next.find()).toBe(directory);
  expect(await next.platform.files.status(directory)).toMatchObject({ kind: "folder" });
  await next.close();

  // A file where a folder is needed: the download folder can't be made, and the call still answers
  // with its path.
  await writeFile(join(user, "file"), "");
  const other = await start(join(user, "file/Films"));
  expect(await other.find()).toBe(join(user, "file/Films/downloads_Lumora"));
  await other.close();
});

test("what the application downloaded stays its own when the settings name another folder", async () => {
  const settings = { downloadFolder: join(user, "Downloads"), userFolders: [user] };
  const dataDir = join(user, "data");
  const before = await createTestPlatform({ dataDir, settings });
  const folderName = "downloads_Lumora";
  const directory = await before.platform
    .channel(channelNames.player)
    .invoke("getPublicDownloadDirectory", { folderName });
  const film = `${directory}/media_Film_12345678/Film.mp4`;
  await before.platform.files.createFolder(`${directory}/media_Film_12345678`);
  await before.platform.files.write(film, "film");
  // Lies beside the application's folder in Downloads, so it must become unreadable once the
  // settings name another folder.
  await writeFile(join(user, "Downloads/letter.txt"), "private");
  const chosen = await before.platform
    .channel(channelNames.folders)
    .invoke("grant", { path: directory, use: "downloads" });
  // The managed calls take a granted name, which is why the folder is granted first.
  const size = before.platform.channel(channelNames.player).invoke("getSafManagedDownloadSize", { directory: chosen });
  expect(await size).toBeGreaterThan(0);
  await before.close();

  // The same data folder, but Films for downloads and no user folders. The old download must stay
  // readable, writable and removable.
  const after = await createTestPlatform({ dataDir, settings: { downloadFolder: join(user, "Films") } });
  const { files } = after.platform;
  expect(await after.host.mayRead(film)).toBe(true);
  await expect(files.readText(join(user, "Downloads/letter.txt"))).rejects.toMatchObject({ code: "forbidden" });
  await files.write(`${directory}/media_Film_12345678/Film.es.srt`, "text");
  await files.remove(`${directory}/media_Film_12345678`);
  // Only the download went; the folder around it remains and can be listed.
  expect(await files.list(directory)).toEqual([]);
  await after.close();
});
