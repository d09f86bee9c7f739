/** Encoders put start codes between the units of a picture; MP4 wants the length of each in front of it. */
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

const START_CODE = Buffer.from([0, 0, 1]);

function startOfUnit(picture: Buffer, from: number): { code: number; content: number } | null {
  const found = picture.indexOf(START_CODE, from);
  if (found < 0) return null;
  return { code: found > from && picture[found - 1] === 0 ? found - 1 : found, content: found + 3 };
}
