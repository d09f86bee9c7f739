const start = 0xcbf29ce484222325n;
const prime = 0x100000001b3n;

/**
 * The 64-bit FNV-1a hash of a text, as a signed number in hexadecimal digits. What is stored under it is found by exactly
 * this text: at least 16 characters, with the zeros in front of the minus sign.
 */
export function fnv1a64Hex(text: string): string {
  let hash = start;
  for (const byte of new TextEncoder().encode(text)) hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * prime);
  return BigInt.asIntN(64, hash).toString(16).padStart(16, "0");
}
