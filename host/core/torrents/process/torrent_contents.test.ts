/*
 * Tests how the contents of a torrent are checked and how its file names are made usable. Most
 * cases pass a ready-made parsed torrent to `readContents`. The last ones build bencoded bytes by
 * hand for `parseTorrentBytes`, whose limits apply before the library parses anything.
 */
import { expect, test } from "vitest";
import type { ParsedTorrent } from "./library.ts";
import { parseTorrentBytes } from "./torrent_bytes.ts";
import { readContents } from "./torrent_contents.ts";

/**
 * Forty characters, the only thing that `readContents` asks of a hash.
 */
const hash = "a".repeat(40);
const aFile = "d6:lengthi1e4:pathl1:aee";
/**
 * In bencoding the number before the colon must equal the length of the string in bytes.
 */
const longName = `4:name120000:${"a".repeat(120_000)}`;

/**
 * Lays files of 10 bytes end to end. The single hash fits only up to 100 bytes, so more than ten
 * files need a larger `pieceLength` in `more`.
 */
function torrent(paths: readonly string[], more: Partial<ParsedTorrent> = {}): ParsedTorrent {
  const files = paths.map((path, index) => ({ path, length: 10, offset: index * 10 }));
  const length = files.length * 10;
  return {
    infoHash: hash,
    name: "x",
    announce: [],
    urlList: [],
    files,
    length,
    pieceLength: 100,
    pieces: [hash],
    ...more,
  };
}

test.each([
  [["T/../../up.mkv"], ["T/up.mkv"]],
  [
    ["/etc/passwd", "C:\\film.mkv"],
    ["etc/passwd", "C/film.mkv"],
  ],
  [
    ["a\0b\n.mkv", "..?/x", "...", ""],
    ["ab.mkv", "x", "3", "4"],
  ],
  [
    ["a.mkv", "A.mkv", "a.mkv"],
    ["a.mkv", "A (2).mkv", "a (3).mkv"],
  ],
  [
    ["a", "a/b"],
    ["a", "a_b"],
  ],
  [
    ["a/b", "a"],
    ["a/b", "a (2)"],
  ],
  [
    ["a_incompleted.mkv", "a.mkv"],
    ["a_incompleted.mkv", "a (2).mkv"],
  ],
  [[`${"ñ".repeat(300)}.mkv`], [`${"ñ".repeat(98)}.mkv`]],
])("names of files stay in their folder and apart: %j", (names, paths) => {
  // In the last case "ñ" takes 2 bytes: 200 less 4 for ".mkv" leaves 196, which is 98 letters.
  expect(readContents(torrent(names)).files.map(({ path }) => path)).toEqual(paths);
});

test("thousands of files of one name hold nobody up", () => {
  // 20,000 files of 10 bytes make 200,000 bytes, exactly one piece for the one hash.
  const { files } = readContents(torrent(Array(20_000).fill("a.mkv"), { pieceLength: 200_000 }));
  expect(files.at(-1)!.path).toBe("a (20000).mkv");
  // The piece count is wrong here as well, but the number of files is checked first.
  expect(() => readContents(torrent(Array(100_001).fill("a")))).toThrow("The torrent has too many files.");
});

test.each([
  { pieceLength: 0 },
  { pieceLength: 2 ** 40 },
  { length: -10 },
  { pieces: [] },
  { pieces: ["short"] },
  { files: [{ path: "a", length: -1, offset: 0 }] },
  { files: [{ path: "a/".repeat(102), length: 10, offset: 0 }] },
  { files: [{ path: `${"a".repeat(150)}/`.repeat(30), length: 10, offset: 0 }] },
])("a torrent that can't be is refused: %j", (more) => {
  // In the last two cases 102 nested names exceed the 101 allowed, and 30 names of 150 letters
  // exceed 4096 bytes.
  expect(() => readContents(torrent(["a"], more))).toThrow("The torrent is damaged.");
});

test.each([
  ["millions of values", `5:filesl${"0:".repeat(1_000_000)}e4:name1:a`, "The torrent has too many files."],
  ["a long name for many files", `5:filesl${aFile.repeat(4000)}e${longName}`, "The torrent is damaged."],
])("a torrent file of %s is refused before the library takes it in", async (_, info, message) => {
  await expect(parseTorrentBytes(Buffer.from(`d4:infod${info}ee`))).rejects.toThrow(message);
});

// The limit is on the name's length times the number of values. With one file there are few
// values, so 120,000 bytes pass and the name is cut to 200.
test("a long name alone is shortened", async () => {
  const pieces = `12:piece lengthi16384e6:pieces20:${"a".repeat(20)}`;
  const parsed = await parseTorrentBytes(Buffer.from(`d4:infod5:filesl${aFile}e${longName}${pieces}ee`));
  expect(readContents(parsed).files[0]!.path).toBe(`${"a".repeat(200)}/a`);
});
