import { lengthOfNumber, numberAt } from "./numbers.ts";

const clusterStart = Buffer.from("1f43b675", "hex");
const ids = {
  time: 0xe7,
  simpleBlock: 0xa3,
  blockGroup: 0xa0,
  block: 0xa1,
} as const;

/** The time of the last packet in the last bytes of a Matroska file, in its own units, which are nearly always ms. */
export function lastTimeIn(bytes: Buffer): number {
  let latest = 0;
  for (let at = bytes.indexOf(clusterStart); at >= 0; at = bytes.indexOf(clusterStart, at + 1)) {
    latest = Math.max(latest, lastTimeOfCluster(bytes, at + clusterStart.length));
  }
  return latest;
}

function lastTimeOfCluster(bytes: Buffer, sizeAt: number): number {
  let start: number | null = null;
  let latest = 0;
  for (let at = sizeAt + lengthOfNumber(bytes, sizeAt); at + 16 < bytes.length; ) {
    const id = bytes[at]!;
    // All that stands in a cluster has a name of one byte
    if (id < 0x80) break;
    const size = numberAt(bytes, at + 1);
    const content = at + 1 + lengthOfNumber(bytes, at + 1);
    if (id === ids.time && size > 0 && size <= 6) start = bytes.readUIntBE(content, size);
    if (id === ids.simpleBlock || id === ids.block) {
      if (start === null) break;
      latest = Math.max(latest, start + bytes.readInt16BE(content + lengthOfNumber(bytes, content)));
    }
    // The block is the first thing in its group
    at = id === ids.blockGroup ? content : content + size;
  }
  return latest;
}
