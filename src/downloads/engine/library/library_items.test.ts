/*
 * Checks how finished downloads, torrent files and the device's media become library entries, how
 * doubles among them are dropped and sorted, and what changes the signature. The records and tasks
 * are partial objects with just the fields that the functions read.
 */
import { expect, test } from "vitest";
import type { TorrentDownloadTask } from "../../../torrents/engine/tasks/torrent_download_task.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import {
  deviceLibraryItem,
  librarySignature,
  mergeLibraryItems,
  torrentFileItems,
  webDownloadItems,
} from "./library_items.ts";

/**
 * The spaces around outputUri are there on purpose: an entry's path is trimmed, while the
 * signature keeps the text as stored. With totalBytes at 0 the size comes from downloadedBytes.
 */
const download = (id: string, more: Partial<MediaDownloadRecord> = {}) =>
  ({
    ...{ id, state: "completed", outputUri: ` /media/${id}.mp4 `, outputFileName: `${id}.mp4`, createdAt: 5 },
    ...{ analysis: { title: "The title" }, totalBytes: 0, downloadedBytes: 5000, ...more },
  }) as MediaDownloadRecord;

const torrentFile = (index: number, name: string, isVideo: boolean) => ({ index, name, isVideo, length: 9 });
/**
 * Only files 0 and 2 can become entries: 1 is neither video nor audio, 3 is complete but has no
 * path, and 4 has a path but isn't complete. The completed indexes are out of order to show that
 * the signature sorts them.
 */
const torrent = {
  ...{ id: "t", displayName: "Show", updatedAt: 7, completedFileIndexes: new Set([3, 0, 1, 2]) },
  files: [
    torrentFile(0, "Show\\S01\\ep1.mkv", true),
    torrentFile(1, "Show/notes.txt", false),
    torrentFile(2, "Show/song.FLAC?part", false),
    torrentFile(3, "Show/lost.mkv", true),
    torrentFile(4, "Show/unfinished.mkv", true),
  ],
  downloadPaths: new Map([0, 1, 2, 4].map((index) => [index, `/t/${index}`])),
} as unknown as TorrentDownloadTask;

test("finished downloads and the playable files of torrents are entries", () => {
  const downloads = [
    download("film"),
    download("song", { outputFileName: "song.m4a", totalBytes: 7 }),
    download("nameless", { outputFileName: " " }),
    download("blank", { outputUri: "  " }),
    download("running", { state: "downloading" }),
  ];
  const facts = [...webDownloadItems(downloads), ...torrentFileItems([torrent])].map(
    ({ path, title, kind, sizeBytes }) => [path, title, kind, sizeBytes],
  );
  expect(facts).toEqual([
    ["/media/film.mp4", "film.mp4", "video", 5000],
    ["/media/song.mp4", "song.m4a", "audio", 7],
    ["/media/nameless.mp4", "The title", "video", 5000],
    ["/t/0", "ep1.mkv", "video", 9],
    ["/t/2", "song.FLAC?part", "audio", 9],
  ]);
});

// The section may come from any folder on the way, the collection is the last one: Torrents_2024
// decides the section of "Show".
test.each([
  ["Download/media_Film_ab12/", "Descargas web", "media_Film_ab12"],
  ["Movies\\my_web_downloads\\", "Descargas web", "my_web_downloads"],
  ["Download/Torrents_2024/Show/", "Torrents", "Show"],
  ["Movies/Holiday/", "Holiday", "Holiday"],
  [undefined, "Dispositivo", "Dispositivo"],
])("a medium in %s belongs to %s", (relativePath, section, collection) => {
  // With the folder as the only field, title and kind show their defaults.
  expect(deviceLibraryItem({ relativePath })).toMatchObject({
    section,
    collection,
    title: "Sin nombre",
    kind: "video",
  });
});

test("each medium is there once, as its download; videos come first, the newest at the top", () => {
  const device = (uri: string, name: string, more = {}) => deviceLibraryItem({ uri, name, ...more });
  // "/MEDIA/film.mp4" falls out by its path and "copy" by name, size and kind, as 5000.4 becomes
  // 5000. The two named "a" both stay, because a size of 0 is unknown and proves nothing. "song"
  // is the newest but is audio, so it comes last.
  const merged = mergeLibraryItems([
    ...webDownloadItems([download("film")]),
    device("/MEDIA/film.mp4", "other name"),
    device("copy", "Film.mp4", { sizeBytes: 5000.4 }),
    device("song", "a", { kind: "AUDIO", modifiedMs: 9 }),
    device("b", "b"),
    device("a", "A"),
    device("same name, unknown size", "a"),
    device(" ", "nowhere"),
  ]);
  expect(merged.map(({ path }) => path)).toEqual(["/media/film.mp4", "a", "same name, unknown size", "b", "song"]);
});

test("only finished content changes the signature", () => {
  const running = download("b", { state: "downloading" });
  const before = librarySignature([download("a"), running], [torrent]);
  expect(before).toBe("a: /media/a.mp4 //t:[0, 1, 2, 3]");
  // More bytes of a running download leave the signature alone; its completion, below, doesn't.
  expect(librarySignature([download("a"), { ...running, downloadedBytes: 9 }], [torrent])).toBe(before);
  expect(librarySignature([download("a"), download("b")], [torrent])).not.toBe(before);
});
