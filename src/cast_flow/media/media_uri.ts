import { fileAddress } from "../../shared/file_address.ts";

const readableSchemes = ["http:", "https:", "file:", "content:"];

/** A path becomes a file address. Null for an address that can't be cast. */
export function parseMediaUri(text: string): URL | null {
  if (/^[a-z]:[\\/]/i.test(text)) return new URL(fileAddress(text));
  const address = URL.parse(text);
  if (!address) return new URL(fileAddress(text));
  return readableSchemes.includes(address.protocol) ? address : null;
}

/** No receiver can reach it by itself. */
export function isServedHere(address: URL | null): boolean {
  return /^(127\.0\.0\.1|localhost|\[::1\])$/.test(address?.hostname ?? "");
}
