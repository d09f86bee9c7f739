/*
 * Decodes DVD subtitles, each packet by itself: nothing is remembered between calls. A packet's
 * control sequences are followed first, gathering times, colours, the area and where the pixel
 * data begins. Only then are the two interlaced fields unpacked into one picture, whose points are
 * indices from 0 to 3 into a palette made from the track's settings.
 */
import type { IndexedPicture } from "./picture.ts";

export type VobsubSettings = { width: number; height: number; palette: number[] };
/** Times count from the packet's own. */
export type VobsubDisplay = { startMs: number; endMs: number | null; picture: IndexedPicture | null };

const defaultPalette = [0x000000, 0xffffff, 0x000000, 0x808080];
/**
 * Delays count 1024 ticks of a 90 kHz clock: a delay of 90 is 1024 ms.
 */
const msOfADelayUnit = 1024 / 90;

/** The text that comes with the track: the size of its pictures and sixteen colours. */
export function readVobsubSettings(text: string): VobsubSettings {
  const size = /size:\s*(\d+)\s*x\s*(\d+)/i.exec(text);
  const colours = /palette:\s*([0-9a-f, ]+)/i
    .exec(text)?.[1]
    ?.split(",")
    .map((colour) => Number.parseInt(colour, 16));
  return {
    width: Number(size?.[1] ?? 720),
    height: Number(size?.[2] ?? 576),
    palette: colours !== undefined && colours.length >= 16 ? colours : defaultPalette,
  };
}

/** Reads one subtitle picture of a DVD; null for a packet that is none. */
export function readVobsubPacket(packet: Buffer, settings: VobsubSettings): VobsubDisplay | null {
  if (packet.length < 4) return null;
  const display: VobsubDisplay = { startMs: 0, endMs: null, picture: null };
  let colours = [0, 1, 2, 3];
  let opacities = [0, 15, 15, 15];
  let area: { left: number; right: number; top: number; bottom: number } | null = null;
  let fields: [number, number] | null = null;
  // Each sequence names the offset of the next, and the last one names itself. Remembering the
  // offsets ends the loop there, and in any other circle too.
  const seen = new Set<number>();
  for (let sequence = packet.readUInt16BE(2); sequence + 4 <= packet.length && !seen.has(sequence); ) {
    seen.add(sequence);
    const delayMs = packet.readUInt16BE(sequence) * msOfADelayUnit;
    const next = packet.readUInt16BE(sequence + 2);
    // Operands have no length of their own, so after an unknown or cut-off command the rest of
    // this sequence can't be read; the next one still is.
    for (
      let at = sequence + 4, command = packet[at++];
      command !== undefined && command !== 0xff;
      command = packet[at++]
    ) {
      if (command <= 0x01) display.startMs = delayMs;
      else if (command === 0x02) display.endMs = delayMs;
      else if (command === 0x03 || command === 0x04) {
        const [high = 0, low = 0] = [packet[at], packet[at + 1]];
        // The last half byte belongs to colour 0: the bytes 32 10 give [0, 1, 2, 3].
        const values = [low & 15, low >> 4, high & 15, high >> 4];
        if (command === 0x03) colours = values;
        else opacities = values;
        at += 2;
      } else if (command === 0x05 && at + 6 <= packet.length) {
        const [across, down] = [packet.readUIntBE(at, 3), packet.readUIntBE(at + 3, 3)];
        // Two 12-bit numbers in three bytes: 0002cf is left 0 and right 719. Both edges belong to
        // the picture, hence a width of 720.
        area = { left: across >> 12, right: across & 0xfff, top: down >> 12, bottom: down & 0xfff };
        at += 6;
      } else if (command === 0x06 && at + 4 <= packet.length) {
        fields = [packet.readUInt16BE(at), packet.readUInt16BE(at + 2)];
        at += 4;
      } else break;
    }
    sequence = next;
  }
  // The times are still returned when there is nothing to draw.
  if (area === null || fields === null) return display;
  const [width, height] = [area.right - area.left + 1, area.bottom - area.top + 1];
  if (width <= 0 || height <= 0) return null;
  const palette = new Uint8Array(256 * 4);
  colours.forEach((colour, index) => {
    const value = settings.palette[colour] ?? 0;
    // Opacity goes from 0 to 15, and 15 * 17 = 255. A colour that the settings lack becomes black.
    palette.set([value >> 16, (value >> 8) & 255, value & 255, opacities[index]! * 17], index * 4);
  });
  const points = new Uint8Array(width * height);
  fields.forEach((start, field) => {
    readField(packet, start, points, width, height, field);
  });
  display.picture = { left: area.left, top: area.top, width, height, points, palette };
  return display;
}

/** Every second line: runs of 1 to 4 half bytes, the lowest two bits the colour, the others the length. */
function readField(
  packet: Buffer,
  start: number,
  points: Uint8Array,
  width: number,
  height: number,
  firstLine: number,
) {
  // Counted in half bytes. Past the end of the packet they read as 0, which fills the remaining
  // lines with colour 0.
  let half = start * 2;
  const nextHalf = () => {
    const byte = packet[half >> 1] ?? 0;
    return half++ % 2 === 0 ? byte >> 4 : byte & 15;
  };
  for (let y = firstLine; y < height; y += 2) {
    for (let x = 0; x < width; ) {
      let code = nextHalf();
      // Small values announce a longer code. B alone is 11: two points of colour 3. 1 is below 4,
      // so 1 6 becomes 22: five points of colour 2. After four half bytes, a length of 0 means up
      // to the end of the line.
      for (let limit = 4; code < limit && limit <= 64; limit *= 4) code = code * 16 + nextHalf();
      const run = code >> 2 === 0 ? width - x : Math.min(code >> 2, width - x);
      points.fill(code & 3, y * width + x, y * width + x + run);
      x += run;
    }
    // Each line begins on a whole byte, so an odd half byte is skipped.
    half += half % 2;
  }
}
