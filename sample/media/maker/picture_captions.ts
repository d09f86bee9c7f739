/*
 * Turns a line of caption text into a picture subtitle in the PGS format. drawCaption has FFmpeg
 * draw the text and reduces it to 16 shades; shownPicture packs these with a matching palette into
 * segments, and clearedPicture makes the counterpart without a picture, which takes the caption
 * away again.
 */
import { writeFileSync } from "node:fs";
import { FFmpegError, Frame } from "node-av";
import { openPictures } from "./made_pictures.ts";

export const screen = { width: 960, height: 540 };
const box = { x: 120, y: 466, width: 720, height: 50 };

/** Grey of the letters' edge: below it the edge fades out, above it the black edge turns into the white letter. */
const edge = 0x50;
const shades = 16;

/** Draws a line of text; each pixel is the number of a shade, 0 for nothing there. */
export function drawCaption(text: string): Uint8Array {
  // The text goes through a file, with expansion turned off, so that quotes, colons and percent
  // signs in it aren't read as filter syntax. The process number keeps makers that run side by
  // side from overwriting each other's.
  const words = `making/${process.pid}-caption.txt`;
  writeFileSync(words, text);
  const { graph, sink } = openPictures([
    `color=black:s=${box.width}x${box.height}:r=1:d=1`,
    "format=gray",
    `drawtext=fontfile=fonts/clock.woff:textfile=${words}:expansion=none:fontsize=30:fontcolor=white:borderw=2:bordercolor=0x${edge.toString(16).repeat(3)}:x=(w-tw)/2:y=7`,
  ]);
  const frame = new Frame();
  frame.alloc();
  try {
    FFmpegError.throwIfError(sink.buffersinkGetFrameSync(frame), "draw caption");
    const grey = frame.toBuffer();
    return Uint8Array.from({ length: box.width * box.height }, (_, pixel) =>
      Math.round((grey[pixel]! / 255) * (shades - 1)),
    );
  } finally {
    frame.free();
    graph.free();
  }
}

function u16(...values: number[]): number[] {
  // High byte first: 540 becomes 2, 28. Values have to stay below 65536.
  return values.flatMap((value) => [value >> 8, value & 255]);
}

function segment(type: number, content: number[]): number[] {
  return [type, ...u16(content.length), ...content];
}

function palette(): number[] {
  const entries: number[] = [];
  for (let shade = 1; shade < shades; shade++) {
    const grey = (shade / (shades - 1)) * 255;
    // Shade 2, a grey of 34, is black at an opacity of 108. Shade 5, a grey of 85, is already
    // opaque and hardly lighter than black, at 22; shade 15 is white, at 235.
    const light = Math.max(0, (grey - edge) / (255 - edge));
    const opacity = Math.min(1, grey / edge);
    entries.push(shade, Math.round(16 + light * 219), 128, 128, Math.round(opacity * 255));
  }
  return entries;
}

/** Runs of equal pixels: a colour by itself, or nought, the length and the colour. */
function packRows(pixels: Uint8Array): number[] {
  const packed: number[] = [];
  for (let row = 0; row < box.height; row++) {
    const end = (row + 1) * box.width;
    for (let at = row * box.width; at < end; ) {
      const colour = pixels[at]!;
      let length = 1;
      while (at + length < end && pixels[at + length] === colour) length++;
      at += length;
      // One or two pixels are shorter written out than as a run of three bytes. Nought can't be
      // written out, as it opens a run.
      if (colour !== 0 && length < 3) {
        for (let pixel = 0; pixel < length; pixel++) packed.push(colour);
        continue;
      }
      const flag = colour === 0 ? 0 : 0x80;
      // From 64 on the length needs a second byte: an empty row of 720 is 0, 0x42, 208.
      if (length < 64) packed.push(0, flag | length);
      else packed.push(0, flag | 0x40 | (length >> 8), length & 255);
      if (colour !== 0) packed.push(colour);
    }
    // Can't be mistaken for a run, since none has a length of 0.
    packed.push(0, 0);
  }
  return packed;
}

function composition(number: number, objects: number[]): number[] {
  const state = objects.length > 0 ? 0x80 : 0;
  return segment(0x16, [
    ...u16(screen.width, screen.height),
    0x10,
    ...u16(number),
    state,
    0,
    0,
    objects.length > 0 ? 1 : 0,
    ...objects,
  ]);
}

const window = segment(0x17, [1, 0, ...u16(box.x, box.y, box.width, box.height)]);
const end = segment(0x80, []);

export function shownPicture(pixels: Uint8Array, number: number): Buffer {
  const rows = packRows(pixels);
  // The four bytes of width and height count too.
  const length = rows.length + 4;
  return Buffer.from([
    ...composition(number, [0, 0, 0, 0, ...u16(box.x, box.y)]),
    ...window,
    ...segment(0x14, [0, 0, ...palette()]),
    ...segment(0x15, [0, 0, 0, 0xc0, length >> 16, ...u16(length & 0xffff), ...u16(box.width, box.height), ...rows]),
    ...end,
  ]);
}

export function clearedPicture(number: number): Buffer {
  return Buffer.from([...composition(number, []), ...window, ...end]);
}
