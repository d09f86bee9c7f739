/** A function takes no more arguments at once than fit on the stack. */
const callLength = 8192;

/** UTF-16 with a mark, UTF-8, else every byte as the character of the same code. */
export function decodeSubtitleBytes(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return decodeUtf16Bytes(bytes, true);
  if (first === 0xfe && second === 0xff) return decodeUtf16Bytes(bytes, false);
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    const parts: string[] = [];
    for (let at = 0; at < bytes.length; at += callLength) {
      parts.push(String.fromCharCode(...bytes.subarray(at, at + callLength)));
    }
    return parts.join("");
  }
}

/** Passes over the mark and a last odd byte. */
function decodeUtf16Bytes(bytes: Uint8Array, isLittleEndian: boolean): string {
  const whole = bytes.subarray(2, bytes.length - (bytes.length % 2));
  return new TextDecoder(isLittleEndian ? "utf-16le" : "utf-16be").decode(whole);
}
