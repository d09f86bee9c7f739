/*
 * Checks that `foldersApart` drops the leading folders that all files share and gives one result
 * per file, joined with "/" even where the names use backslashes.
 */
import { expect, test } from "vitest";
import { foldersApart } from "./torrent_status.ts";

test.each([
  ["of seasons", ["S/T1/01.mp4", "S/T2/01.mp4"], ["T1", "T2"]],
  ["of seasons with equal folders in them", ["S\\T1\\HD\\01.mp4", "S\\T2\\HD\\01.mp4"], ["T1/HD", "T2/HD"]],
  ["of one season", ["S/T1/01.mp4", "S/T1/02.mp4"], ["", ""]],
  ["some deeper than the first", ["S/01.mp4", "S/T2/01.mp4"], ["", "T2"]],
  ["some less deep than the first", ["S/T2/01.mp4", "01.mp4"], ["S/T2", ""]],
])("files are told apart by their folders: %s", (_, names, folders) => {
  expect(foldersApart(names.map((name) => ({ name })))).toEqual(folders);
});
