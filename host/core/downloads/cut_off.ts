import { closeSync, fstatSync, openSync, readSync } from "node:fs";

/** Beyond any real film; a file made to keep us busy ends here. */
const mostBoxes = 1_000_000;
const firstBoxes = /^(ftyp|styp|moov|mdat|free|skip|wide)$/;
const ebmlHeader = 0x1a45dfa3;
const matroskaSegment = 0x18538067;

/** Whether an MP4 or Matroska file ends before the end that it announces. Of other files this can't be told. */
export function isCutOff(path: string): boolean {
  const file = openSync(path, "r");
  try {
    const { size } = fstatSync(file);
    const read = (at: number) => {
      const bytes = Buffer.alloc(16);
      readSync(file, bytes, 0, 16, at);
      return bytes;
    };
    const start = read(0);
    if (start.readUInt32BE(0) === ebmlHeader) return isMatroskaCut(read, size);
    return firstBoxes.test(start.toString("latin1", 4, 8)) && isMp4Cut(read, size);
  } finally {
    closeSync(file);
  }
}

function isMp4Cut(read: (at: number) => Buffer, fileSize: number): boolean {
  let at = 0;
  for (let count = 0; count < mostBoxes && at + 8 <= fileSize; count++) {
    const header = read(at);
    const short = header.readUInt32BE(0);
    const length = short === 1 ? Number(header.readBigUInt64BE(8)) : short;
    // 0 reaches to the end; anything else below 8 is no box
    if (length < 8) return false;
    at += length;
    if (at > fileSize) return /^(moov|moof|mdat)$/.test(header.toString("latin1", 4, 8));
  }
  return false;
}

function isMatroskaCut(read: (at: number) => Buffer, fileSize: number): boolean {
  const header = sizeAt(read(0), 4);
  const segmentAt = 4 + header.width + (header.value ?? 0);
  const segment = read(segmentAt);
  if (segment.readUInt32BE(0) !== matroskaSegment) return false;
  const { width, value } = sizeAt(segment, 4);
  return value !== null && segmentAt + 4 + width + value > fileSize;
}

/** The number of leading zeros tells how many bytes a size has; all ones: unknown. */
function sizeAt(bytes: Buffer, at: number): { readonly width: number; readonly value: number | null } {
  const width = Math.clz32(bytes[at]!) - 23;
  let value = BigInt(bytes[at]! & ((1 << (8 - width)) - 1));
  for (let index = 1; index < width; index++) value = (value << 8n) | BigInt(bytes[at + index]!);
  const isKnown = value !== (1n << BigInt(7 * width)) - 1n;
  return { width, value: isKnown ? Number(value) : null };
}
