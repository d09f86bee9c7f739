import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { AV_CODEC_ID_MOV_TEXT, AVMEDIA_TYPE_SUBTITLE } from "node-av/constants";
import { FormatContext, Packet } from "node-av/lib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { readTextTrack } from "./text_track.ts";

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-text-"));
});
afterAll(() => rm(folder, { recursive: true }));

/** A track of this kind, with a sample for each second. */
async function mp4Of(kind: string, samples: readonly Buffer[]): Promise<Buffer> {
  const path = join(folder, "made.mp4");
  const output = new FormatContext();
  output.allocOutputContext2(null, "mp4", path);
  const stream = output.newStream();
  stream.codecpar.codecType = AVMEDIA_TYPE_SUBTITLE;
  stream.codecpar.codecId = AV_CODEC_ID_MOV_TEXT;
  await output.openOutput();
  await output.writeHeader(null);
  const second = BigInt(stream.timeBase.den);
  for (const [place, data] of samples.entries()) {
    const packet = new Packet();
    packet.alloc();
    packet.data = data;
    packet.pts = packet.dts = BigInt(place) * second;
    packet.duration = second;
    await output.interleavedWriteFrame(packet);
    packet.free();
  }
  await output.writeTrailer();
  await output.closeOutput();
  output.freeContext();
  // The writer knows only one kind of text
  return Buffer.from((await readFile(path, "latin1")).replaceAll("tx3g", kind), "latin1");
}

function box(type: string, ...content: Buffer[]): Buffer {
  const head = Buffer.alloc(8);
  head.writeUInt32BE(8 + Buffer.concat(content).length);
  head.write(type, 4);
  return Buffer.concat([head, ...content]);
}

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
