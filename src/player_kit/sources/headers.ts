/**
 * Drops headers whose name is no valid token or whose value ends up empty, and reduces the other
 * values to printable ASCII. Values that hold an address are percent-encoded, so no character is
 * lost; elsewhere odd spaces become plain ones before the remaining characters are deleted.
 */
const token = /^[!#$%&'*+\-.^_`|~0-9A-Za-z]+$/;
const addressHeaders = ["referer", "origin", "location"];

/** Leaves out what no request may carry. */
export function sanitizeHeaders(headers: ReadonlyMap<string, string> | null): ReadonlyMap<string, string> | null {
  if (!headers?.size) return headers;
  const clean = new Map<string, string>();
  for (const [name, value] of headers) {
    const key = name.trim();
    if (!token.test(key)) continue;
    const text = addressHeaders.includes(key.toLowerCase()) ? encoded(value.trim()) : printable(value);
    if (text) clean.set(key, text);
  }
  return clean;
}

function encoded(text: string): string {
  // The u flag keeps a surrogate pair together, so its UTF-8 bytes come out right.
  return text.replace(/[^\x21-\x7e]/gu, (character) =>
    [...new TextEncoder().encode(character)]
      .map((byte) => `%${byte.toString(16).toUpperCase().padStart(2, "0")}`)
      .join(""),
  );
}

function printable(text: string): string {
  return text
    .replace(/[\u00a0\u1680\u2000-\u200a\u202f\u205f\u3000]/g, " ")
    .replace(/[^\t\x20-\x7e]/gu, "")
    .trim();
}
