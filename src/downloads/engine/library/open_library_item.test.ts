/*
 * Checks what openLibraryItem makes of an entry from each origin: the file to play, the key its
 * position is remembered under, its subtitles, and the error when it is gone. The film is a real
 * file on a test platform, while the download services are partial objects put into the registry.
 * The registry is emptied after each test, which the last one needs, as it begins without
 * services.
 */
import { mkdir, mkdtemp, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { channelNames, setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { loadPlaybackProgress, savePlaybackProgress } from "../../../player_kit/memory/playback_progress.ts";
import { parseMediaSource } from "../../../player_kit/sources/parse_media_source.ts";
import { put, removeAll } from "../../../services/registry.ts";
import type { TorrentDownloads } from "../../../torrents/engine/tasks/torrent_downloads.ts";
import type { MediaDownloads } from "../records/media_downloads.ts";
import type { LibraryItem } from "./library_item.ts";
import { openLibraryItem } from "./open_library_item.ts";

let tested: TestPlatform;
let film: string;
beforeEach(async () => {
  tested = await createTestPlatform({ settings: { userFolders: [tmpdir()] } });
  setPlatform(tested.platform);
  film = `${tested.platform.directories.documents}/film.mp4`;
  await tested.platform.files.write(film, new Uint8Array([1]));
});
afterEach(async () => {
  removeAll();
  await tested.close();
});

const task = { id: "T", identityKey: "", storageKey: "BTIH_1", downloadDirectory: "/d", files: [] };
const record = {
  ...{ id: "w", state: "completed", outputFileName: null, downloadDirectory: "/d", folderName: "f" },
  ...{ subtitleUris: ["/d/f/a.vtt", "/d/f/b.vtt"], selection: { subtitleLabels: ["English"] } },
};

/**
 * Origin, the key from earlier, the key of today. For a torrent the task's id gives way to its
 * storage key in lower case, BTIH_1 becoming btih_1, followed by the file's index.
 */
const origins: readonly (readonly [LibraryItem["origin"], string, string])[] = [
  ["device", "library:", "media:device:"],
  ["torrent", "library:torrent:T:2", "media:torrent:btih_1:2"],
  ["webDownload", "download:w", "media:web:w"],
];

test.each(origins)("the place in a %s medium is kept from when it was known as %s", async (origin, before, now) => {
  put("torrentDownloads", {
    tasks: { peek: () => [task] },
    validateCompletedTorrentFile: async () => film,
  } as unknown as TorrentDownloads);
  put("mediaDownloads", {
    recordsNewestFirst: () => [{ ...record, outputUri: film }],
  } as unknown as MediaDownloads);
  // The keys of device media end in the path, which is known only once beforeEach has run.
  const withPath = (id: string) => (origin === "device" ? id + film : id);
  const memoryKey = withPath(before);
  // Saved under the old key before the entry is opened. The source opened below carries the new
  // key, so its position is found only if the old one is taken into account.
  await savePlaybackProgress({ ...(await parseMediaSource(film)), memoryKey }, 60_000, 600_000);

  const ids = { webDownloadId: "w", torrentTaskId: "T", torrentFileIndex: 2 };
  const item = { ...ids, origin, path: film, title: "Film", kind: "video" } as LibraryItem;
  const source = await openLibraryItem(item);
  expect(source).toMatchObject({ type: "file", url: film, memoryKey: withPath(now) });
  expect(await loadPlaybackProgress(source)).toEqual({ position: 60_000, duration: 600_000 });
  if (origin !== "webDownload") return;
  // Two subtitle files but a single label: the second gets a numbered name, and only the first is
  // selected.
  expect(source.subtitles?.map(({ name, selectedByDefault }) => [name, selectedByDefault])).toEqual([
    ["English", true],
    ["Subtitle 2", false],
  ]);
});

test.each(["path", "address"])(
  "a torrent's film in a folder known by its %s has the subtitles of all its folders",
  async (kind) => {
    // The name holds a literal "%20", so a path that is wrongly decoded, or an address that isn't
    // decoded exactly once, would lead to a folder that doesn't exist.
    const folder = await mkdtemp(join(await realpath(tmpdir()), "lumora-100%20-"));
    await mkdir(join(folder, "BTIH_1/Season 1"), { recursive: true });
    for (const name of ["Subs", "Season 0"]) await mkdir(join(folder, "BTIH_1", name));
    // "Season 0" has a film of its own beside film.srt. That subtitle has the same file name as
    // the one wanted but must not be offered for the film in "Season 1".
    const others = ["Subs/film.srt", "Season 0/film.mp4", "Season 0/film.srt"];
    for (const file of ["Season 1/film.mp4", ...others]) await writeFile(join(folder, "BTIH_1", file), "1");
    const address = await tested.platform.channel(channelNames.folders).invoke("grant", { path: folder, use: "media" });
    // In an address the space of the season's folder is encoded; the torrent's own file name keeps
    // it plain in both cases.
    const [downloadDirectory, season] = kind === "path" ? [folder, "Season 1"] : [address, "Season%201"];
    const path = `${downloadDirectory}/BTIH_1/${season}/film.mp4`;
    put("torrentDownloads", {
      tasks: { peek: () => [{ ...task, downloadDirectory, files: [{ index: 0, name: "Season 1/film.mp4" }] }] },
      validateCompletedTorrentFile: async () => path,
    } as unknown as TorrentDownloads);
    const ids = { webDownloadId: null, torrentTaskId: "T", torrentFileIndex: 0 };
    const item = { ...ids, origin: "torrent", path, title: "film.mp4", kind: "video" } as LibraryItem;
    const { subtitles } = await openLibraryItem(item);
    // The name is relative to the torrent's folder, and the address starts with the download
    // directory in the form it was given, path or address.
    expect(subtitles?.map(({ name, urls }) => [name, urls])).toEqual([
      ["Subs/film.srt", [`${downloadDirectory}/BTIH_1/Subs/film.srt`]],
    ]);
    await rm(folder, { recursive: true });
  },
);

test("what is gone says so", async () => {
  const gone = {
    path: film,
    title: "Film",
    kind: "video",
    webDownloadId: "w",
    torrentTaskId: "T",
    torrentFileIndex: 2,
  };
  const open = (origin: LibraryItem["origin"]) => openLibraryItem({ ...gone, origin } as LibraryItem);
  // With nothing in the registry the service itself is missing, which reads the same as a download
  // that was removed.
  await expect(open("webDownload")).rejects.toThrow("The web download is no longer available.");
  await expect(open("torrent")).rejects.toThrow("The torrent download is no longer available.");
  // Now the task is known but its file can't be confirmed, and that has a message of its own.
  put("torrentDownloads", {
    tasks: { peek: () => [task] },
    validateCompletedTorrentFile: async () => null,
  } as unknown as TorrentDownloads);
  await expect(open("torrent")).rejects.toThrow("The downloaded file no longer exists.");
});
