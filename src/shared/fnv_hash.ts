/** The prime of the hash is 2 ** 40 + this. */
const lowPrime = 0x1b3;

/**
 * The 64-bit FNV-1a hash of a text, as a signed number in hexadecimal digits. What is stored under it is found by exactly
 * this text: at least 16 characters, with the zeros in front of the minus sign.
 */
export function fnv1a64Hex(text: string): string {
  // In two halves of 32 bits, which takes a tenth of the time of big numbers: subtitles are hashed whole
  let [high, low] = [0xcbf29ce4, 0x84222325];
  for (const byte of new TextEncoder().encode(text)) {
    low = (low ^ byte) >>> 0;
    const product = low * lowPrime;
    high = (high * lowPrime + Math.floor(product / 2 ** 32) + ((low << 8) >>> 0)) >>> 0;
    low = product >>> 0;
  }
  const hash = (BigInt(high) << 32n) | BigInt(low);
  return BigInt.asIntN(64, hash).toString(16).padStart(16, "0");
}
