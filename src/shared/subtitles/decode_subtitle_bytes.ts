/** Of so many bytes, this share of zeros and more means that every character takes two. */
const looked = 4096;
const zeroShare = 1 / 8;

/** UTF-16, UTF-8, else Windows-1252. */
export function decodeSubtitleBytes(bytes: Uint8Array): string {
  const encoding = utf16Of(bytes);
  if (encoding) return new TextDecoder(encoding).decode(bytes.subarray(0, bytes.length & ~1));
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    return new TextDecoder("windows-1252").decode(bytes);
  }
}

/** By its mark, else by the zeros beside every digit and Latin letter, which no other text has. */
function utf16Of(bytes: Uint8Array): "utf-16le" | "utf-16be" | null {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return "utf-16le";
  if (first === 0xfe && second === 0xff) return "utf-16be";
  const start = bytes.subarray(0, looked);
  const zeros = [0, 0];
  for (const [at, byte] of start.entries()) if (byte === 0) zeros[at % 2]!++;
  const [high, low] = zeros as [number, number];
  if (high + low < start.length * zeroShare || start.length === 0) return null;
  return low > high ? "utf-16le" : "utf-16be";
}
