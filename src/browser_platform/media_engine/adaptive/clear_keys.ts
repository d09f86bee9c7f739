import { fromBase64 } from "../../../shared/bytes/base64.ts";
import { hexadecimal } from "../../../shared/bytes/hexadecimal.ts";

/** Key ids and keys in hexadecimal digits, from a JSON key set or from pairs that already have that form. */
export function readClearKeys(text: string): Record<string, string> {
  const content = JSON.parse(text) as { keys?: { kid: string; k: string }[] } & Record<string, string>;
  if (!Array.isArray(content.keys)) return content;
  return Object.fromEntries(content.keys.map(({ kid, k }) => [hexadecimalKey(kid), hexadecimalKey(k)]));
}

function hexadecimalKey(base64Url: string): string {
  return hexadecimal(fromBase64(base64Url.replaceAll("-", "+").replaceAll("_", "/")));
}
