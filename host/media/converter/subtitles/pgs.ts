/*
 * Turns packets of binary segments into displays: a canvas size and the indexed pictures to put on
 * it. Composition, palette and object segments only change what the reader remembers; an end
 * segment puts these together into a display. As that memory lasts from one packet to the next,
 * one reader has to get the packets of a track in their order. The run-length data of an object is
 * decoded only when it is displayed, since it may come in several parts.
 */
import { colourOf, type IndexedPicture } from "./picture.ts";

/**
 * Segments of other types are stepped over by their length.
 */
const segments = {
  palette: 0x14,
  object: 0x15,
  composition: 0x16,
  end: 0x80,
} as const;
/**
 * The same bit in three different bytes: the state of a composition, the flags of an object's part
 * and those of a placement.
 */
const epochStart = 0x80;
const firstPart = 0x80;
const cropped = 0x80;
/**
 * Sizes come as 16-bit numbers, so without this limit a few bytes could ask for some 4 GB of
 * points.
 */
const maxPoints = 4096 * 4096;

type GraphicObject = { width: number; height: number; length: number; parts: Buffer[] };
type Placement = { object: number; left: number; top: number };

export type PgsDisplay = { canvasWidth: number; canvasHeight: number; pictures: IndexedPicture[] };

/** Reads the subtitle pictures of Blu-ray discs. Later packets may refer to objects and palettes of earlier ones. */
export class PgsReader {
  readonly #palettes = new Map<number, Uint8Array>();
  readonly #objects = new Map<number, GraphicObject>();
  #composition: { width: number; height: number; palette: number; placements: Placement[] } | null = null;

  /** What shows from this packet on; no pictures: nothing. Null when the packet changes nothing. */
  read(packet: Buffer): PgsDisplay | null {
    // Stays null without an end segment, though the segments read until then still count for later
    // packets.
    let display: PgsDisplay | null = null;
    for (let at = 0; at + 3 <= packet.length; ) {
      const length = packet.readUInt16BE(at + 1);
      const segment = packet.subarray(at + 3, at + 3 + length);
      // A segment cut off by the end of the packet is dropped; those before it keep their effect.
      if (segment.length < length) break;
      if (packet[at] === segments.composition) this.#readComposition(segment);
      else if (packet[at] === segments.palette) this.#readPalette(segment);
      else if (packet[at] === segments.object) this.#readObject(segment);
      else if (packet[at] === segments.end) display = this.#display();
      at += 3 + length;
    }
    return display;
  }

  #readComposition(segment: Buffer): void {
    if (segment.length < 11) return;
    // A new epoch refers to nothing from before, so what is remembered can go. Otherwise objects
    // and palettes stay for later compositions.
    if (segment[7]! & epochStart) {
      this.#objects.clear();
      this.#palettes.clear();
    }
    const placements: Placement[] = [];
    for (let at = 11; at + 8 <= segment.length && placements.length < segment[10]!; ) {
      placements.push({
        object: segment.readUInt16BE(at),
        left: segment.readUInt16BE(at + 4),
        top: segment.readUInt16BE(at + 6),
      });
      // A cropped placement is followed by eight more bytes, which have to be passed over to reach
      // the next one.
      at += segment[at + 3]! & cropped ? 16 : 8;
    }
    this.#composition = {
      width: segment.readUInt16BE(0),
      height: segment.readUInt16BE(2),
      palette: segment[9]!,
      placements,
    };
  }

  #readPalette(segment: Buffer): void {
    // An update may name just some of the 256 entries; the others keep their colours.
    const palette = this.#palettes.get(segment[0]!) ?? new Uint8Array(256 * 4);
    // The height comes from the composition, so that has to be read first. Without one, 1080 lines
    // are assumed.
    const highDefinition = (this.#composition?.height ?? 1080) > 576;
    for (let at = 2; at + 5 <= segment.length; at += 5) {
      const [index, y, cr, cb, opacity] = segment.subarray(at, at + 5) as unknown as [
        number,
        number,
        number,
        number,
        number,
      ];
      palette.set([...colourOf(y, cr, cb, highDefinition), opacity], index * 4);
    }
    this.#palettes.set(segment[0]!, palette);
  }

  #readObject(segment: Buffer): void {
    if (segment.length < 4) return;
    const id = segment.readUInt16BE(0);
    if ((segment[3]! & firstPart) === 0) {
      // Parts are views into the packet, not copies: its bytes must stay unchanged while the
      // object may still be shown. A part whose beginning is unknown is dropped.
      this.#objects.get(id)?.parts.push(segment.subarray(4));
      return;
    }
    if (segment.length < 11) return;
    const [width, height] = [segment.readUInt16BE(7), segment.readUInt16BE(9)];
    if (width * height > maxPoints) return;
    this.#objects.set(id, { width, height, length: segment.readUIntBE(4, 3), parts: [segment.subarray(11)] });
  }

  #display(): PgsDisplay | null {
    if (this.#composition === null) return null;
    const { width, height, palette, placements } = this.#composition;
    // With an unknown palette all opacities are 0, so the pictures are invisible.
    const colours = this.#palettes.get(palette) ?? new Uint8Array(256 * 4);
    const pictures = placements.flatMap(({ object, left, top }) => {
      const found = this.#objects.get(object);
      // A missing object leaves out its own picture only.
      if (found === undefined) return [];
      const points = pointsOf(Buffer.concat(found.parts), found.width, found.height);
      // The palette is copied because a later segment changes the remembered one in place.
      return [{ left, top, width: found.width, height: found.height, points, palette: colours.slice() }];
    });
    return { canvasWidth: width, canvasHeight: height, pictures };
  }
}

/** Runs of one colour: a lone byte, or a zero followed by the length and perhaps the colour; two zeros end a line. */
function pointsOf(data: Buffer, width: number, height: number): Uint8Array {
  const points = new Uint8Array(width * height);
  let [x, y, at] = [0, 0, 0];
  while (at < data.length && y < height) {
    let [colour, run] = [data[at++]!, 1];
    if (colour === 0) {
      // For example, 00 83 05 is three points of colour 5, and 00 41 00 is 1 * 256 + 0 = 256
      // points of colour 0. Bytes missing at the end count as 0.
      const code = data[at++] ?? 0;
      run = code & 0x3f;
      if (code & 0x40) run = run * 256 + (data[at++] ?? 0);
      if (code & 0x80) colour = data[at++] ?? 0;
      if (run === 0) {
        x = 0;
        y++;
        continue;
      }
    }
    // A run too long for its line is cut at the edge, so it can't spill into the next one.
    points.fill(colour, y * width + x, y * width + Math.min(x + run, width));
    x += run;
  }
  return points;
}
