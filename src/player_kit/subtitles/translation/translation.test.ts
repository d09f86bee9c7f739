/*
 * Runs the translation of whole subtitles and the cache on the disk against a local HTTP server in
 * the role of the translation service. `answer` decides what the server replies and `asked`
 * records the lines of each request, so tests can count requests as well as compare texts. The
 * platform and the service address are set once; the records, the answer and the cache are new for
 * each test.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { put, removeAll } from "../../../services/registry.ts";
import {
  hasCueLines,
  SubtitleTranslationCancelled,
  type TranslationRequest,
  translateSubtitleWithCache,
} from "./translate_subtitle.ts";
import { SubtitleTranslationCache } from "./translation_cache.ts";

let tested: TestPlatform;
let service: Server;
let cache: SubtitleTranslationCache;
let asked: string[][];
/** What the service makes of the lines; null: it refuses. */
let answer: (lines: string[]) => string[] | null;

beforeAll(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
  service = createServer(({ url }, response) => {
    const { pathname, searchParams } = new URL(url!, "http://a");
    const lines = searchParams.get("q")!.split("\n");
    // Recorded before `answer` runs, so an answer that looks at `asked` already counts the present
    // request.
    asked.push(lines);
    const answered = pathname === "/translate_a/single" && searchParams.get("tl") === "en" ? answer(lines) : null;
    // The reply is a list of pairs, translation first. Each line but the last carries its own line
    // break, from which the client can tell the lines apart again.
    const pieces = answered?.map((line, at) => [at < answered.length - 1 ? `${line}\n` : line, "original"]);
    response.writeHead(pieces ? 200 : 503).end(JSON.stringify([pieces, null, "es"]));
  });
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
  put("translationService", `http://127.0.0.1:${(service.address() as AddressInfo).port}`);
});
let caches = 0;
/**
 * A new number each time, so that no test finds a translation that another one stored.
 */
const newFolder = () => `${tested.platform.directories.support}/translations ${++caches}`;
beforeEach(() => {
  asked = [];
  answer = (lines) => lines.map((line) => line.toUpperCase());
  // The translation looks the cache up in the registry, so it has to be put there before each test
  // starts.
  cache = put("activeTranslationCache", new SubtitleTranslationCache(newFolder()));
  cache.currentMediaKey = "film";
});
afterAll(async () => {
  removeAll();
  service.close();
  await tested.close();
});

const cue = (text: string, at = 1) => `${at}\n00:00:${String(at).padStart(2, "0")},000 --> 00:01:00,000\n${text}\n\n`;
const translate = (text: string, more: Partial<TranslationRequest> = {}) =>
  translateSubtitleWithCache({ text, label: "Español", language: "en", isCancelled: () => false, ...more });

test("only lines are sent, thirty at once, and a second translation needs no request", async () => {
  const text = Array.from({ length: 31 }, (_, at) => cue(`line ${at}`, at + 1)).join("");
  const progress: number[] = [];
  const translated = await translate(`WEBVTT\r\n\r\n${text}`, { onProgress: (fraction) => progress.push(fraction) });
  expect(translated).toBe(`WEBVTT\n\n${text.replaceAll("line", "LINE")}`);
  expect(asked.map((lines) => lines.length)).toEqual([30, 1]);
  expect(progress).toEqual([30 / 31, 1]);

  // This text has other line ends than the first, but the cache key evens these out, so the kept
  // translation is found.
  expect(await translate(`WEBVTT\n\n${text}`)).toBe(translated);
  expect(asked).toHaveLength(2);
  expect(await cache.listTranslatedSubtitles("film")).toMatchObject([{ language: "en", label: "Español" }]);
});

test("requests are short, and a line of any length is sent", async () => {
  // The limit is 1400 characters, with one more counted for each line before: 700 + 699 fits,
  // while 701 + 700 = 1401 doesn't. The first line of a batch isn't measured, so the one of 1500
  // goes out alone.
  const lengths = [699, 699, 700, 700, 1500];
  await translate(lengths.map((length, at) => cue("a".repeat(length), at + 1)).join(""));
  expect(asked.map((lines) => lines.map(({ length }) => length))).toEqual([[699, 699], [700], [700], [1500]]);
});

test("after an answer that is a line short every line is asked for alone; without an answer it stays", async () => {
  // Two lines get one back, which can't be matched up, so each is sent alone. "a" then yields
  // three parts, of which the blank one is dropped because it would end the cue. "b" gets a blank
  // answer and stays.
  answer = (lines) => (lines.length > 1 ? lines.slice(1) : lines[0] === "b" ? [""] : [`${lines[0]}1`, "", "2"]);
  expect(await translate(cue("a\nb"))).toBe(cue("a1\n2\nb"));
  expect(asked).toEqual([["a", "b"], ["a"], ["b"]]);
});

test("a cancelled translation asks no further, and leaves nothing behind", async () => {
  const text = Array.from({ length: 31 }, (_, at) => cue("a", at + 1)).join("");
  // Turns true after the first request, and 31 lines need two. The error is thrown before anything
  // is saved.
  const cancelled = translate(text, { isCancelled: () => asked.length > 0 });
  await expect(cancelled).rejects.toThrow(SubtitleTranslationCancelled);
  expect(asked).toHaveLength(1);
  expect(await cache.readTranslatedSubtitle(text, "en", "")).toBeNull();
});

test("a service that refuses is asked three times", async () => {
  // Two refusals and then an answer make three requests; the text that is refused throughout adds
  // three more, which gives the six below.
  answer = () => (asked.length < 3 ? null : ["b"]);
  expect(await translate(cue("a"))).toBe(cue("b"));
  answer = () => null;
  await expect(translate(cue("c"))).rejects.toThrow("Subtitle translation request failed: HTTP 503");
  expect(asked).toHaveLength(6);
});

test("a text without lines comes back as it is", async () => {
  // The times have no text under them, so the block is all heading. The \r\n shows that the input
  // itself is returned, not a text joined anew.
  const text = "WEBVTT\r\n\r\n00:01.0 --> 00:02.0";
  expect([await translate(text), asked, hasCueLines(text), hasCueLines(cue("a"))]).toEqual([text, [], false, true]);
});

test("a translation belongs to the title that played when it was asked for", async () => {
  answer = (lines) => {
    cache.currentMediaKey = "next film";
    return lines;
  };
  // The answer equals the lines, and an unchanged text isn't saved. Trimming makes the difference:
  // the joined result ends in a blank line again, so it is stored.
  await translate(cue("a").trim());
  expect(await cache.listTranslatedSubtitles("film")).toHaveLength(1);
  expect(await cache.listTranslatedSubtitles("next film")).toEqual([]);
});

test("kept translations are bounded, and what was used longest ago goes first", async () => {
  const folder = newFolder();
  const small = new SubtitleTranslationCache(folder, 2);
  const day = 86_400_000;
  // Moves the files into the past by their modification time, which is what the cache sorts by
  // when it removes some.
  const age = async (days: number) => {
    for (const { name } of await tested.platform.files.list(folder)) {
      const path = `${folder}/${name}`;
      const { modifiedMs } = (await tested.platform.files.status(path))!;
      await tested.platform.files.setModified(path, modifiedMs - days * day);
    }
  };
  await small.keepTranslatedSubtitle("a", "first", "pt-BR", "1", "");
  await age(1);
  await small.keepTranslatedSubtitle("b", "second", "../x", "2", "B");
  await age(1);
  // Reading makes "first" the newest file again, so the third one pushes out "second" from the two
  // places. The label "A" replaces the earlier one, which was empty.
  expect(await small.readTranslatedSubtitle("\r\nfirst\n", "pt-BR", "A", "a")).toBe("1");
  await Promise.all([
    small.keepTranslatedSubtitle("c", "third", "en", "3", "C"),
    small.saveTranslatedSubtitle("x", "en", " ", ""),
  ]);

  // A new instance has nothing in memory, so what it lists comes from the disk.
  const later = new SubtitleTranslationCache(folder);
  expect(await Promise.all(["a", "b", "c"].map((key) => later.listTranslatedSubtitles(key)))).toMatchObject([
    [{ language: "pt-BR", label: "A", filePath: expect.stringMatching(/\.pt-BR\.srt$/) }],
    [],
    [{ label: "C" }],
  ]);
  // A broken index loses the lists but not the files. A file is found by the hash of its text and
  // the language, and reading it enters it in the index again.
  await tested.platform.files.write(`${folder}/index.json`, "{");
  expect(await later.listTranslatedSubtitles("a")).toEqual([]);
  expect(await later.readTranslatedSubtitle("first", "pt-BR", "", "a")).toBe("1");
  expect(await later.listTranslatedSubtitles("a")).toHaveLength(1);
});
