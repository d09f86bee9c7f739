/*
 * Feeds hand-built boxes to the MP4 parser, to see that content cut short ends in null and a crowd
 * of boxes in a bounded list.
 */
import { expect, test } from "vitest";
import { boxes } from "./boxes.ts";
import { describePlainMp4 } from "./describe_mp4.ts";

function box(type: string, ...content: Buffer[]): Buffer {
  const header = Buffer.alloc(8);
  header.writeUInt32BE(8 + Buffer.concat(content).length);
  header.write(type, 4);
  return Buffer.concat([header, ...content]);
}

test("boxes that are shorter than what they should hold describe nothing", async () => {
  // The type stands 8 bytes into the content, so the track counts as video and parsing gets as far
  // as the empty `stsd`, where reading the count throws.
  const handler = box("hdlr", Buffer.from("\0\0\0\0\0\0\0\0vide"));
  const media = box("mdia", handler, box("minf", box("stbl", box("stsd"))));
  const film = box("moov", box("mvhd"), box("trak", media));
  expect(await describePlainMp4(async (start, length) => film.subarray(start, start + length))).toBe(null);
});

test("a box full of empty ones takes no more memory than a real one", () => {
  const full = Buffer.alloc(80_000).fill(box("free"));
  expect(boxes(full, { start: 0, end: full.length }).length).toBeLessThan(2000);
});
