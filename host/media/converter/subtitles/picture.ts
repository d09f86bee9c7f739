/*
 * Holds what the readers of picture subtitles share: the form of a picture, its encoding as a PNG
 * and the conversion of video colours. The PNG keeps the palette, so points are written as they
 * are, one byte each.
 */
import { crc32, deflateSync } from "node:zlib";

/** A subtitle picture: one palette index for each point. */
export type IndexedPicture = {
  /**
   * The place on the canvas; it doesn't go into the PNG, so it has to be passed on beside it.
   */
  left: number;
  top: number;
  width: number;
  height: number;
  points: Uint8Array;
  /** Red, green, blue and opacity of each index. */
  palette: Uint8Array;
};

const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const indexedColour = 3;

export function pngOf(picture: IndexedPicture): Uint8Array {
  const { width, height, points, palette } = picture;
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits for each point. The last three bytes stay 0: the standard compression and
  // filtering, not interlaced.
  header[8] = 8;
  header[9] = indexedColour;
  // PNG stores opacities apart from the colours, so each four bytes are split into three and one.
  const colours = Buffer.alloc(256 * 3);
  const opacities = Buffer.alloc(256);
  for (let index = 0; index < 256; index++) {
    colours.set(palette.subarray(index * 4, index * 4 + 3), index * 3);
    opacities[index] = palette[index * 4 + 3] ?? 0;
  }
  // Each line begins with the number of its filter, here none
  const lines = Buffer.alloc(height * (width + 1));
  for (let y = 0; y < height; y++) lines.set(points.subarray(y * width, (y + 1) * width), y * (width + 1) + 1);
  // The order matters: PLTE has to precede tRNS, and both the image data.
  return Buffer.concat([
    signature,
    chunk("IHDR", header),
    chunk("PLTE", colours),
    chunk("tRNS", opacities),
    chunk("IDAT", deflateSync(lines, { level: 3 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function chunk(type: string, content: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, "latin1"), content]);
  // Four bytes of length and four of checksum are added. The length counts the content alone, the
  // checksum covers the type too.
  const chunk = Buffer.alloc(body.length + 8);
  chunk.writeUInt32BE(content.length, 0);
  chunk.set(body, 4);
  chunk.writeUInt32BE(crc32(body), body.length + 4);
  return chunk;
}

/** Video levels (16 to 235) to red, green and blue. */
export function colourOf(y: number, cr: number, cb: number, highDefinition: boolean): [number, number, number] {
  // The weights of BT.709 for high definition, those of BT.601 otherwise.
  const [redCr, greenCr, greenCb, blueCb] = highDefinition
    ? [1.793, 0.533, 0.213, 2.112]
    : [1.596, 0.813, 0.392, 2.017];
  const luma = (y - 16) * 1.164;
  // Without the limits, a value such as 300 would wrap round to 44 when stored as a byte.
  const level = (value: number) => Math.max(0, Math.min(255, Math.round(value)));
  return [
    level(luma + redCr * (cr - 128)),
    level(luma - greenCr * (cr - 128) - greenCb * (cb - 128)),
    level(luma + blueCb * (cb - 128)),
  ];
}
