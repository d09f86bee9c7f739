import type { ByteReader } from "../byte_reader.ts";

const maxMoovBytes = 64 * 1024 * 1024;
const maxTopBoxes = 64;
/** No real box holds more; a made-up one could hold millions, and fill the memory. */
const maxInnerBoxes = 1000;

/** A part of an MP4: where its content begins and ends. */
export type Box = { type: string; start: number; end: number };

/** The description of an MP4, without its header; null when there is none to be found. */
export async function readMoov(read: ByteReader): Promise<Buffer | null> {
  let at = 0;
  for (let count = 0; count < maxTopBoxes; count++) {
    const header = await read(at, 16);
    if (header.length < 8) return null;
    const short = header.readUInt32BE(0);
    const size = short === 1 && header.length === 16 ? Number(header.readBigUInt64BE(8)) : short;
    if (size < 8) return null;
    if (header.toString("latin1", 4, 8) === "moov") {
      return size > maxMoovBytes ? null : (await read(at, size)).subarray(8);
    }
    at += size;
  }
  return null;
}

export function find(moov: Buffer, parent: Pick<Box, "start" | "end">, ...path: string[]): Box | null {
  let found: Box | null = null;
  for (const type of path) {
    found = boxes(moov, found ?? parent).find((box) => box.type === type) ?? null;
    if (found === null) return null;
  }
  return found;
}

export function boxes(moov: Buffer, parent: Pick<Box, "start" | "end">): Box[] {
  const found: Box[] = [];
  for (let at = parent.start; at + 8 <= parent.end && found.length < maxInnerBoxes; ) {
    const size = moov.readUInt32BE(at);
    if (size < 8) break;
    found.push({ type: moov.toString("latin1", at + 4, at + 8), start: at + 8, end: Math.min(at + size, parent.end) });
    at += size;
  }
  return found;
}
