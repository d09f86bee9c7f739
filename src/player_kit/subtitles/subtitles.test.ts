/*
 * Checks the way from subtitle bytes and addresses to cues: parsing of each text format, choice of
 * an encoding, ranking by the name of the video, and loading. The tables hand literal input
 * straight to the function under test. The last test goes through `loadSubtitles` with a local
 * HTTP server and a file on the disk, so it needs the platform that `beforeAll` installs first.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { decodeSubtitleBytes } from "../../shared/subtitles/decode_subtitle_bytes.ts";
import { unpackSubtitleFile } from "../../shared/subtitles/files/unpack_subtitles.ts";
import { parseSubtitles } from "../../shared/subtitles/parse_subtitles.ts";
import { createSubtitlesSource, subtitleSourcesFromMaps } from "../sources/subtitle_source.ts";
import { loadSubtitles } from "./load_subtitles.ts";
import { preferSubtitlesMatchingVideo } from "./match_video.ts";

/** [index, start, end, ...texts] of each cue. */
const read = (text: string) =>
  parseSubtitles(text).map(({ index, start, end, texts }) => [index, start, end, ...texts]);
/**
 * No Format line is written, so the events rely on the parser's default order: nine fields, from
 * layer, start, end and style on, and then the text. Commas after the ninth, as in "Hello, world",
 * belong to the text.
 */
const ass = (...events: string[]) => ["[Events]", ...events.map((event) => `Dialogue: ${event}`)].join("\n");

// Fractions are decimal: ",5" is 500 ms and ".05" is 50 ms. The index is -1 when nothing but a
// header stands above the times, and null when other text does. ASS cues are numbered by start
// after drawings are dropped, and an end before the start becomes the start of the next cue, here
// 5500. The million braces would run out of time if each one caused a new scan to the end. In
// MicroDVD "{1}{1}25" sets the rate, so frame 25 is at 1000 ms; a cue without an end lasts 4000
// ms.
test.each([
  [
    "SRT",
    "\uFEFF12\r\n00:00:01,5 --> 00:00:02.25\r\n<i>Hi</i>\r\n there\r\n",
    [[12, 1500, 2250, "<i>Hi</i>", " there"]],
  ],
  ["the end of a cue at a line of spaces", "00:01.05 --> 00:04.000\nHi\n  \nlost", [[-1, 1050, 4000, "Hi"]]],
  ["settings after a tab", "intro\n00:01.0 --> 00:02.0\talign:start\nHi", [[null, 1000, 2000, "Hi"]]],
  [
    "a cue right under the header",
    "WEBVTT\n00:01.0 --> 00:02.0\nHi\n\nNOTE x\n\nSTYLE\n::cue{}",
    [[-1, 1000, 2000, "Hi"]],
  ],
  ["no text, or no times", "1\n00:00:01,0 --> 00:00:02,0\n\n<html>", []],
  [
    "ASS",
    ass("0,0:00:01.00,0:00:02.50,Default,,0,0,0,,{\\i1}{\\b1}Hello, world{\\pos(1,2)}\\Nyou"),
    [[1, 1000, 2500, "<i><b>Hello, world", "you</b></i>"]],
  ],
  [
    "ASS: braces without an end",
    ass(`0,0:00:01.00,0:00:02.00,,,0,0,0,,{\\b1}a${"{".repeat(1_000_000)}`),
    [[1, 1000, 2000, `<b>a${"{".repeat(1_000_000)}</b>`]],
  ],
  [
    "ASS: drawings, and an end before the start",
    ass(
      "0,0:00:09.00,0:00:10.00,,,0,0,0,,{\\p1}m 0 0",
      "0,0:00:03.00,0:00:01.00,,,0,0,0,,a",
      "0,0:00:05.5,0:00:06.00,,,0,0,0,,b",
    ),
    [
      [1, 3000, 5500, "a"],
      [2, 5500, 6000, "b"],
    ],
  ],
  [
    "ASS: styles",
    `[V4+ Styles]\nFormat: Name, Italic\nStyle: Sign,-1\n${ass("0,0:00:01.00,0:00:02.00,*Sign,,0,0,0,,a", "0,0:00:03.00,0:00:04.00,Sign,,0,0,0,,{\\i0}b")}`,
    [
      [1, 1000, 2000, "<i>a</i>"],
      [2, 3000, 4000, "b"],
    ],
  ],
  [
    "MicroDVD",
    "{1}{1}25\n{25}{50}{Y:i}Hi|/you\n{100}{}{c:$0000FF}end",
    [
      [1, 1000, 2000, "<i>Hi</i>", "<i>you</i>"],
      [2, 4000, 8000, "end"],
    ],
  ],
  ["MicroDVD without a usable rate", "{0}{0}150", [[1, 0, 4000, "150"]]],
])("reads %s", (_, text, cues) => {
  expect(read(text)).toEqual(cues);
});

// Without a mark, the side on which the zero bytes lie tells the two forms of UTF-16 apart. One
// stray byte among nine valid pairs must not turn the whole text into Windows-1252. The language
// decides just where the bytes are not valid UTF-8: in the last row Windows-1251 would give "Г±".
test.each<[string, string, string, string?]>([
  ["UTF-16 with a mark", "fffe65000900", "e\t"],
  ["UTF-16 with the other mark", "feff00650009", "e\t"],
  ["UTF-16 without a mark", "310020003a04", "1 к"],
  ["the other UTF-16 without a mark", "00310020043a", "1 к"],
  ["UTF-8", "c3b1", "ñ"],
  ["UTF-8 with a stray byte", `${"c3b1".repeat(9)}85`, `${"ñ".repeat(9)}\uFFFD`],
  ["Windows-1252", "93f19420858092", "“ñ” …€’"],
  ["Arabic", "e3d1cdc8c7", "مرحبا", "ar"],
  ["Russian", "cff0e8e2e5f2", "Привет", "ru"],
  ["Chinese from Taiwan", "a741a66e", "你好", "zh-TW"],
  ["other Chinese", "c4e3bac3", "你好", "zh"],
  ["Japanese", "82b182f1", "こん", "ja"],
  ["Korean", "bec8b3e7", "안녕", "ko"],
  ["Greek", "c3e5e9e1", "Γεια", "el"],
  ["Hebrew", "f9ece5ed", "שלום", "he"],
  ["Thai", "cac7d1cab4d5", "สวัสดี", "th"],
  ["Polish", "afe6bf", "Żćż", "pl"],
  ["UTF-8, whatever the language", "c3b1", "ñ", "ru"],
])("%s is read", (_, bytes, text, language) => {
  // Rows without a fourth value pass null, so the bytes alone have to decide.
  expect(decodeSubtitleBytes(Uint8Array.from(Buffer.from(bytes, "hex")), language ?? null)).toBe(text);
});

test("a title that ends in the name of a language garbles no Spanish text", () => {
  const text = "¿Qué año es?\nÉl está aquí… ¡Señor!";
  // Latin-1 has no "…", but the character \x85 is written as the byte 85, which is "…" in
  // Windows-1252. The other letters have the same byte in both.
  const bytes = Uint8Array.from(Buffer.from(text.replace("…", "\x85"), "latin1"));
  const titles = "chino griego ruso.KOREAN japonés polaco árabe hebreo tailandés zh-TW".split(" ");
  // If the title alone chose the encoding, "ruso" would turn the byte F1 of "ñ" into a Cyrillic
  // "с".
  const read = titles.map((title) => unpackSubtitleFile(`Un cuento ${title}.srt`, bytes)[0]?.text);
  expect(read).toEqual(titles.map(() => text));
});

const named = (name: string) => createSubtitlesSource({ type: "network", name });
// Matches move to the front in the order they had, and the exact name is preferred to the one with
// a language. "Film.20201" is no match because a digit follows the name, and the folder of the
// video doesn't count. Without a match one subtitle is still preselected.
test.each([
  [
    "Film.2020.mkv",
    ["Other.es.srt", "Film.2020.en.srt", "Film.2020.srt"],
    ["Film.2020.en.srt", "Film.2020.srt", "Other.es.srt"],
    "Film.2020.srt",
  ],
  [
    "/a/Film.2020.mkv",
    ["Film.20201.srt", "Film.2020 (forced).srt"],
    ["Film.2020 (forced).srt", "Film.20201.srt"],
    "Film.2020 (forced).srt",
  ],
  [null, ["test.srt", "movie.español.srt"], ["test.srt", "movie.español.srt"], "movie.español.srt"],
  ["Film.mkv", ["test.srt"], ["test.srt"], "test.srt"],
])("subtitles that match %s come first", (video, names, order, preferred) => {
  const sources = preferSubtitlesMatchingVideo(names.map(named), video);
  expect(sources.map(({ name }) => name)).toEqual(order);
  // Comparing with a list of one also proves that no second source is marked as the default.
  expect(sources.filter(({ selectedByDefault }) => selectedByDefault).map(({ name }) => name)).toEqual([preferred]);
});

test("an option names addresses on the network only", () => {
  const files = ["https://a.b/x.vtt", "ftp://a.b/x", "x.vtt", "file:///etc/passwd"];
  // The text "true" must not mark a default, and neither the repeated address without a label nor
  // the bare number may add a source.
  const maps = [...files.map((file) => ({ label: "es", file, isDefault: "true" })), { file: files[0] }, 5];
  expect(subtitleSourcesFromMaps(maps, null)).toEqual([
    createSubtitlesSource({ type: "network", name: "es", urls: ["https://a.b/x.vtt"] }),
  ]);
});

let tested: TestPlatform;
beforeAll(async () => {
  setLogSink(null);
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

test("sources load all or nothing from the network, and what is there from files", async () => {
  const cue = "00:01.0 --> 00:02.0\nñ";
  // A request without the Referer gets a 404, so cues arrive only if the headers of the source are
  // sent. The body is Latin-1, in which "ñ" is no valid UTF-8, so the bytes must go through the
  // decoder too.
  const server = createServer((request, response) => {
    const isAllowed = request.headers.referer === "https://a.b/" && request.url !== "/gone";
    response.writeHead(isAllowed ? 200 : 404).end(Buffer.from(cue, "latin1"));
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const network = (...paths: string[]) =>
    loadSubtitles(
      createSubtitlesSource({
        type: "network",
        urls: paths.map((path) => address + path),
        headers: new Map([["Referer", "https://a.b/"]]),
      }),
    );
  expect((await network("/a", "/b")).map(({ texts }) => texts)).toEqual([["ñ"], ["ñ"]]);
  // The cue of "/a" is given up as well, since a gap in the middle would go unnoticed.
  expect(await network("/a", "/gone")).toEqual([]);
  server.close();

  const path = `${tested.platform.directories.temporary}/a.srt`;
  await tested.platform.files.write(path, cue);
  // The missing file comes first, to show that loading goes on after it.
  const fromFiles = await loadSubtitles(createSubtitlesSource({ type: "file", urls: [`${path}.gone`, path] }));
  expect(fromFiles.map(({ texts }) => texts)).toEqual([["ñ"]]);
});
