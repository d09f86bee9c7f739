import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { lengthOfNumber, numberAt } from "../../media/matroska/numbers.ts";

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
  const start = read(0);
  const segmentAt = 4 + lengthOfNumber(start, 4) + (sizeAt(start, 4) ?? 0);
  const segment = read(segmentAt);
  if (segment.readUInt32BE(0) !== matroskaSegment) return false;
  const size = sizeAt(segment, 4);
  return size !== null && segmentAt + 4 + lengthOfNumber(segment, 4) + size > fileSize;
}

/** Null: unknown, which all ones mean. */
function sizeAt(bytes: Buffer, at: number): number | null {
  const size = numberAt(bytes, at);
  return size === 2 ** (7 * lengthOfNumber(bytes, at)) - 1 ? null : size;
}
