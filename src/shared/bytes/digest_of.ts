import { sha1 } from "@noble/hashes/legacy.js";
import { sha256 } from "@noble/hashes/sha2.js";
import { hexadecimal } from "./hexadecimal.ts";

const algorithms = { "SHA-1": sha1, "SHA-256": sha256 };

/** In hexadecimal. Browsers have digests of their own on the machine itself and over https only. */
export function digestOf(algorithm: keyof typeof algorithms, bytes: Uint8Array): string {
  return hexadecimal(algorithms[algorithm](bytes));
}
