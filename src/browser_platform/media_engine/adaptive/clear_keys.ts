/** Key ids and keys in hexadecimal digits, from a JSON key set or from pairs that already have that form. */
export function readClearKeys(text: string): Record<string, string> {
  const content = JSON.parse(text) as { keys?: { kid: string; k: string }[] } & Record<string, string>;
  if (!Array.isArray(content.keys)) return content;
  return Object.fromEntries(content.keys.map(({ kid, k }) => [hexadecimal(kid), hexadecimal(k)]));
}

function hexadecimal(base64Url: string): string {
  const bytes = atob(base64Url.replaceAll("-", "+").replaceAll("_", "/"));
  return [...bytes].map((byte) => byte.charCodeAt(0).toString(16).padStart(2, "0")).join("");
}
