/** The first set bit tells how many bytes a number has. */
export function lengthOfNumber(bytes: Buffer, at: number): number {
  return Math.clz32(bytes[at] ?? 0) - 23;
}

/** Without the bit that tells its length. */
export function numberAt(bytes: Buffer, at: number): number {
  const length = lengthOfNumber(bytes, at);
  let value = bytes[at]! & (0xff >> length);
  for (let next = 1; next < length; next++) value = value * 256 + (bytes[at + next] ?? 0);
  return value;
}
