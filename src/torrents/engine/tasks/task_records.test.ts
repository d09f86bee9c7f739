/*
 * Checks the records of download tasks: that they survive storing, that damaged ones are mended or
 * dropped, and how folders, display names and media ids are derived. The tests share one completed
 * task, and the damaged cases start from a plain object that they vary.
 */
import { expect, test } from "vitest";
import { storedTasksText, tasksFromStoredText } from "./stored_tasks.ts";
import { defaultTorrentDisplayName, torrentFolderName } from "./task_folders.ts";
import { allSelectedFilesCompleted, taskProgress } from "./task_values.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";
import { torrentMediaIds } from "./torrent_media_ids.ts";

const file = { index: 0, name: "a.mp4", length: 100, isVideo: true, isSubtitle: false };
/**
 * The figures must agree, since reading counts `downloadedBytes` anew: file 0 is completed and
 * counts its 100 bytes, file 2 has 1000 noted but counts no more than its length of 100, which
 * makes 200.
 */
const task: TorrentDownloadTask = {
  id: "1_btih_x",
  source: "magnet:?xt=urn:btih:x",
  displayName: "Film",
  identityKey: "btih_X",
  storageKey: "torrent_Film_x",
  downloadDirectory: "/films",
  state: "completed",
  createdAt: 1_700_000_000_123,
  updatedAt: 1_700_000_001_000,
  files: [file, { ...file, index: 2 }],
  selectedFileIndexes: new Set([0, 2]),
  sequentialDownload: true,
  currentFileIndex: null,
  completedFileIndexes: new Set([0]),
  downloadPaths: new Map([[0, "/films/a.mp4"]]),
  fileDownloadedBytes: new Map([[2, 1000]]),
  downloadedBytes: 200,
  totalBytes: 200,
  downloadSpeedBytes: 5,
  connectedSeeders: 0,
  connectedLeechers: 0,
  knownPeers: 0,
  errorMessage: null,
};

test("a task comes back as it was stored", () => {
  expect(tasksFromStoredText(storedTasksText([task]), true)).toEqual([task]);
  // The text is in local time, so day, hour and minute are left open; the seconds and milliseconds
  // are the same in any zone offset by whole minutes.
  expect(storedTasksText([task])).toMatch(/"createdAt":"2023-11-1\dT\d\d:\d\d:20\.123"/);
});

test("what can't be read takes its default, and only a task without id or source is lost", () => {
  const wrong = {
    id: "a",
    source: "b",
    storageKey: "key",
    state: "sleeping",
    files: 7,
    selectedFileIndexes: [1, "x"],
    completedFileIndexes: {},
    downloadPaths: { 2: "/a", b: "/b" },
    fileDownloadedBytes: { 1: "x", 2: 5 },
    totalBytes: "9",
  };
  const running = { ...wrong, state: "downloading", downloadSpeedBytes: 9 };
  // Of these five entries the number, the one with an empty id and the one with a null source are
  // dropped. `wrong` and `running` remain, in this order.
  const text = JSON.stringify([5, { ...wrong, id: "" }, wrong, { ...wrong, source: null }, running]);
  const [first, second, ...others] = tasksFromStoredText(text, true);
  expect(first).toMatchObject({
    identityKey: "key",
    displayName: "Torrent",
    state: "paused",
    files: [],
    totalBytes: 0,
  });
  expect([first!.selectedFileIndexes, first!.downloadPaths, first!.fileDownloadedBytes]).toEqual([
    new Set([1]),
    new Map([[2, "/a"]]),
    new Map([[2, 5]]),
  ]);
  // The same text gives "queued" or "paused" for the running task, depending on whether downloads
  // resume.
  expect([second!.state, second!.downloadSpeedBytes, others]).toEqual(["queued", 0, []]);
  expect(tasksFromStoredText(text, false)[1]!.state).toBe("paused");
  // With no files known, a task must not pass for completed, and a total of 0 must not make its
  // progress NaN.
  expect([allSelectedFilesCompleted(first!), taskProgress(first!)]).toEqual([false, 0]);
});

// The cases cover an ending in capitals, a key cut to 12 characters, a key without "_" that is
// used whole, a cut at 72 characters that leaves a blank to trim, and a name with nothing left.
test.each([
  ["Big Show.TORRENT", `btih_${"0123456789abcdef".repeat(3)}`, "torrent_Big Show_0123456789ab"],
  [" a/b:c\u0007 ", "source_1", "torrent_a b c_1"],
  ["../..", "x", "torrent_.. .._x"],
  [`${"n".repeat(71)} more`, "", `torrent_${"n".repeat(71)}`],
  [".torrent", "k", "torrent_Torrent_k"],
])("%j of %j goes into the folder %j", (name, key, folder) => expect(torrentFolderName(name, key)).toBe(folder));

// In a query "+" stands for a blank, which is then trimmed. Without "dn" the whole magnet link is
// the name, a web address loses its query, and a stray "%" stays.
test.each([
  ["magnet:?xt=urn:btih:a&dn=+My%20film+", "My film"],
  ["magnet:?xt=urn:btih:a%3F", "magnet:?xt=urn:btih:a?"],
  ["https://host/a/My%20film.torrent?key=1", "My film.torrent"],
  ["/a/100%.torrent", "100%.torrent"],
  ["https://host/", "Torrent"],
])("%s is called %s", (source, name) => expect(defaultTorrentDisplayName(source)).toBe(name));

test("the player's memory of a file is found under all its names", () => {
  // Only file 0 is kept, as it alone has a download path, from which the last two ids come. The
  // order counts too.
  expect(torrentMediaIds({ ...task, files: [file] })).toEqual([
    "media:torrent:btih_x:0",
    "torrent:btih_X:0",
    "torrent:torrent_Film_x:0",
    "library:torrent:1_btih_x:0",
    "media:device:/films/a.mp4",
    "library:/films/a.mp4",
  ]);
});
