const startCode = Buffer.from([0, 0, 1]);

/** Some containers put start codes between the units of a picture; MP4 wants the length of each in front of it. */
export function withUnitLengths(picture: Buffer): Buffer {
  const parts: Buffer[] = [];
  let unit = startOfUnit(picture, 0);
  while (unit !== null) {
    const next = startOfUnit(picture, unit.content);
    const end = next?.code ?? picture.length;
    const length = Buffer.alloc(4);
    length.writeUInt32BE(end - unit.content);
    parts.push(length, picture.subarray(unit.content, end));
    unit = next;
  }
  return Buffer.concat(parts);
}

function startOfUnit(picture: Buffer, from: number): { code: number; content: number } | null {
  const found = picture.indexOf(startCode, from);
  if (found < 0) return null;
  return { code: found > from && picture[found - 1] === 0 ? found - 1 : found, content: found + 3 };
}

const otherSlice = 1;
const wholeSlice = 5;

/** What the first slice tells of an H.264 picture, whose units have lengths of so many bytes in front of them. */
export function lookAtH264(picture: Buffer, lengthBytes: number): { standsAlone: boolean; isNeeded: boolean } {
  for (let at = 0; at + lengthBytes < picture.length; ) {
    const header = picture[at + lengthBytes]!;
    const type = header & 31;
    if (type >= otherSlice && type <= wholeSlice) {
      return { standsAlone: type === wholeSlice, isNeeded: (header & 0x60) !== 0 };
    }
    at += lengthBytes + picture.readUIntBE(at, lengthBytes);
  }
  return { standsAlone: false, isNeeded: true };
}
