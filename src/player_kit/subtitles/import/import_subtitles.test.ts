/*
 * Checks the import of subtitles from bytes and from the web. Archives are built in memory, some
 * with false sizes, and go through the platform's real unpacking; downloads come from a small
 * local server that is picky about the referer. Messages are compared in English, so the wording
 * of the faults is part of what is tested.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { strToU8, type Zippable, zipSync } from "fflate";
import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { downloadSubtitleFile, readSubtitleFileBytes } from "./import_subtitles.ts";

const mebibyte = 1024 * 1024;
const srt = "1\n00:00:01,000 --> 00:00:02,000\nHi";
let tested: TestPlatform;
beforeAll(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

/** Texts become files, numbers that many zero bytes, null a folder. */
const zip = (content: Record<string, string | number | null>) =>
  zipSync(
    Object.fromEntries(
      Object.entries(content).map(([name, of]) => [
        name,
        of === null ? {} : typeof of === "string" ? strToU8(of) : new Uint8Array(of),
      ]),
    ) as Zippable,
    { level: 1 },
  );

/** An archive whose directory says that everything in it is 5 bytes long. */
function lyingZip(content: Parameters<typeof zip>[0]): Uint8Array {
  // 0x02014b50 marks an entry in a ZIP's central directory, and the uncompressed size stands 24
  // bytes after it. An entry's fixed part is 46 bytes long, so the search can stop that far from
  // the end. Only the directory is changed; the packed data keeps its real length.
  const bytes = zip(content);
  const view = new DataView(bytes.buffer);
  for (let at = 0; at < bytes.length - 46; at++) {
    if (view.getUint32(at, true) === 0x02014b50) view.setUint32(at + 24, 5, true);
  }
  return bytes;
}

// Each row gives a title, a file name, the bytes and the expected texts by name. The archive
// called film.srt shows that content counts for more than the name: the folder and the picture are
// dropped, "../d.ass" loses its way up, and the order ignores case. In the last row a.srt unpacks
// to 200 MiB where 5 bytes were promised and is left out, while b.srt really has 5 and stays.
test.each<[string, string, Uint8Array, Record<string, string>]>([
  ["a name without a type: WebVTT", "C:\\x\\subs", strToU8("WEBVTT\n\n"), { "subs.vtt": "WEBVTT\n\n" }],
  ["a name without a type: SRT", "subs", strToU8(srt), { "subs.srt": srt }],
  [
    "an archive with another name",
    "film.srt",
    zip({ subs: null, "subs/en.srt": "a", "subs/ES.srt": "b", "c.txt": "", "x.png": "c", "../d.ass": "d" }),
    { "d.ass": "d", "subs/en.srt": "a", "subs/ES.srt": "b" },
  ],
  [
    "what is longer than it says, beside others",
    "a.zip",
    lyingZip({ "a.srt": 200 * mebibyte, "b.srt": "text!" }),
    { "b.srt": "text!" },
  ],
])("reads %s", async (_, name, bytes, expected) => {
  const entries = await readSubtitleFileBytes(bytes, name);
  // Compared as a list of pairs, so the order of the entries is checked as well.
  expect(entries.map((entry) => [entry.name, entry.text])).toEqual(Object.entries(expected));
});

// Exactly 32 MiB passes the limit for files and is then stopped by the one for subtitles. The 70
// MiB film counts towards the archive's total though it is no subtitle. The seven lying entries
// promise 35 bytes together but hold 84 MiB, so the limit has to work on what is really unpacked.
test.each<[string, string, Uint8Array]>([
  ["The selected file is empty.", "a.srt", new Uint8Array()],
  ["The selected file exceeds 32 MB.", "a.srt", new Uint8Array(32 * mebibyte + 1)],
  ["The subtitle exceeds 10 MB.", "a.srt", new Uint8Array(32 * mebibyte)],
  ["Unsupported subtitle file type.", "a.mkv", strToU8("film")],
  ["The ZIP can't be read.", "a.zip", strToU8("no archive, though it is called one")],
  [
    "The ZIP contains too many files.",
    "a.zip",
    zip(Object.fromEntries(Array.from({ length: 513 }, (_, at) => [`${at}.srt`, "a"]))),
  ],
  ["The ZIP expands beyond the safe limit.", "a.zip", zip({ "a.srt": srt, "film.mkv": 70 * mebibyte })],
  [
    "The ZIP expands beyond the safe limit.",
    "a.zip",
    lyingZip(Object.fromEntries(Array.from({ length: 7 }, (_, at) => [`${at}.srt`, 12 * mebibyte]))),
  ],
  ["No supported subtitle files were found in the ZIP.", "a.zip", zip({ "a.png": "a" })],
])("refuses: %s", async (message, name, bytes) => {
  await expect(readSubtitleFileBytes(bytes, name)).rejects.toThrow(message);
});

test("a download has the name that its server gives it, and a refusal is told", async () => {
  const dispositions: Record<string, string> = {
    "/1": "attachment; filename*=UTF-8''Pel%C3%ADcula.srt",
    "/2": 'attachment; filename="a b.srt"',
  };
  const server = createServer((request, response) => {
    const { referer, host } = request.headers;
    const disposition = dispositions[request.url!];
    if (disposition) response.setHeader("Content-Disposition", disposition);
    // Without the server's own root as referer the answer is 404, so each name found below also
    // proves that the header was sent.
    response.writeHead(request.url === "/gone" || referer !== `http://${host}/` ? 404 : 200).end("text");
  });
  // Port 0 lets the system choose a free one.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The spaces around the address check that typed text is trimmed.
  const nameAt = async (path: string) => (await downloadSubtitleFile(` ${address}${path} `)).name;
  // The names come from the encoded header, the quoted header, the last part of the path without
  // its query, and the fallback for a path that has no last part.
  expect(await Promise.all(["/1", "/2", "/subs/en.zip?x=1", ""].map(nameAt))).toEqual([
    "Película.srt",
    "a b.srt",
    "en.zip",
    "Subtitles",
  ]);
  await expect(nameAt("/gone")).rejects.toThrow("Subtitle download failed (HTTP 404).");
  await expect(downloadSubtitleFile("ftp://a.b/c")).rejects.toThrow("Enter a valid HTTP or HTTPS URL.");
  server.close();
});
