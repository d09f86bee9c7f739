import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { box, textInMp4 } from "./testing/text_in_mp4.ts";
import { readTextTrack } from "./text_track.ts";

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-text-"));
});
afterAll(() => rm(folder, { recursive: true }));

const mp4Of = (kind: string, samples: readonly Buffer[]) => textInMp4(join(folder, "made.mp4"), kind, samples);
const ttml = (...paragraphs: string[]) =>
  Buffer.from(`<?xml version="1.0"?><tt:tt ttp:tickRate="10"><tt:p>x</tt:p>${paragraphs.join("\n")}</tt:tt>`);
const lines = [
  '<tt:p begin="00:00:01.000" end="20t"><tt:span>Ho</tt:span>la &amp;<tt:br/>\n  adiós</tt:p>',
  '<tt:p begin="2.5s" dur="500ms">A</tt:p>',
];
const payload = (text: string) => box("vttc", box("payl", Buffer.from(text)));
const hello = "Hola &\nadiós";

test.each<[string, () => Buffer | Promise<Buffer>, string[]]>([
  [
    "WebVTT",
    () => Buffer.from("WEBVTT\n\n00:01.000 --> 00:03.000\n<i>a</i>\n\n00:02.000 --> 00:04.000\nb\n"),
    ["0-1 ", "1-2 a", "2-3 a\nb", "3-4 b"],
  ],
  ["TTML", () => ttml(...lines), ["0-1 ", `1-2 ${hello}`, "2-2.5 ", "2.5-3 A"]],
  [
    "TTML with times around times",
    () => ttml(`<tt:div begin="20s" end="24s">${lines[0]}<tt:p begin="3s">B</tt:p></tt:div>`, lines[1]!),
    ["0-2.5 ", "2.5-3 A", "3-21 ", `21-22 ${hello}`, "22-23 ", "23-24 B"],
  ],
  [
    "WebVTT inside MP4",
    () => mp4Of("wvtt", [box("vtte"), payload("<b>a</b>"), box("vtte"), payload("b")]),
    ["0-1 ", "1-2 a", "2-3 ", "3-4 b"],
  ],
  [
    "TTML inside MP4",
    () => mp4Of("stpp", [ttml(lines[0]!), ttml(...lines)]),
    ["0-1 ", `1-2 ${hello}`, "2-2.5 ", "2.5-3 A"],
  ],
])("%s is read as one text at a time", async (_, make, expected) => {
  const path = join(folder, "text");
  await writeFile(path, await make());
  const cues = await readTextTrack(path, 0);
  expect(cues.map(({ startMs, endMs, text }) => `${startMs / 1000}-${endMs / 1000} ${text}`)).toEqual(expected);
});

test("what holds no text that is known is refused, and an empty text isn't", async () => {
  const path = join(folder, "text");
  await writeFile(path, "WEBVTT\n");
  expect(await readTextTrack(path, 0)).toEqual([]);
  for (const content of [Buffer.from("<html>"), await mp4Of("c608", [Buffer.from("12345678")])]) {
    await writeFile(path, content);
    await expect(readTextTrack(path, 0)).rejects.toMatchObject({ code: "unreadable_subtitle" });
  }
});
