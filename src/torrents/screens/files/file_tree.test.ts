/*
 * Checks the file tree built from a flat list of names: its order, its rows, the lookup of a path
 * and the progress of a folder.
 */
import { expect, test } from "vitest";
import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { buildTorrentFileTree, nodeAtPath, nodeProgress, type TorrentFileNode, treeRows } from "./file_tree.ts";

/**
 * Covers both kinds of slash, a name made of slashes alone and two files with the same path, which
 * differ only by index.
 */
const files = ["b/x.mkv", "A\\deep\\y.srt", "c.txt", "//", "b/a/z.mkv", "b/x.mkv"].map(
  (name, index): TarvixTorrentFile => ({ index, name, length: 100, isVideo: false, isSubtitle: false }),
);
const pathsOf = (nodes: readonly TorrentFileNode[]) => nodes.map(({ path }) => path);

test("folders stand before files, each by name; what has no name is left out", () => {
  const root = buildTorrentFileTree({ files });
  expect(pathsOf(root.sortedChildren)).toEqual(["A", "b", "c.txt"]);
  const shown = treeRows(root, ({ node }) => node.name === "b");
  expect(shown.map(({ node, depth }) => `${depth} ${node.path}`)).toEqual([
    ...["0 A", "0 b", "1 b/a", "1 b/x.mkv", "1 b/x.mkv", "0 c.txt"],
  ]);
  // The walk stops at the first missing name, so the "a" that does exist below "b" is not reached.
  expect(nodeAtPath({ files }, ["b", "gone", "a"]).path).toBe("b");
});

test("a folder has come as far as its chosen files", () => {
  const task = (chosen: readonly number[], complete: readonly number[]) => ({
    selectedFileIndexes: new Set(chosen),
    completedFileIndexes: new Set(complete),
    fileDownloadedBytes: new Map([
      [0, 30],
      [4, 500],
    ]),
  });
  const folder = nodeAtPath({ files }, ["b"]);
  // The folder holds files 0, 4 and 5. With nothing chosen all three count: 30, then 500 capped at
  // 100, then 100 for the complete one, which makes 230.
  expect([task([], [5]), task([4], []), task([1], [])].map((given) => nodeProgress(folder, given))).toEqual([
    { selected: 300, downloaded: 230, isComplete: false },
    { selected: 100, downloaded: 100, isComplete: true },
    { selected: 0, downloaded: 0, isComplete: false },
  ]);
});
