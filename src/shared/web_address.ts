/** In characters. Reading a text makes it up to six times as long, and takes seconds for millions of them. */
export const longestAddress = 1024 * 1024;

/**
 * In characters; no server takes a longer one. Without a limit, one address in a text of a stranger could be repeated for
 * everything below it.
 */
export const longestServedAddress = 8192;

/** Null unless it is an http or https address. */
export function webAddress(text: string, base?: URL | string): URL | null {
  if (text.length > longestAddress) return null;
  const address = URL.parse(text, base);
  return address && /^https?:$/.test(address.protocol) ? address : null;
}

/** Whether it is one as people write it, with both slashes and a host. */
export function isWholeWebAddress(text: string): boolean {
  return /^https?:\/\/[^/]/i.test(text) && URL.canParse(text);
}

/** Whether nobody on the way could change what comes: it is encrypted, or never leaves this machine. */
export function isSecureAddress(text: string): boolean {
  return /^https:\/\/|^http:\/\/localhost(:\d+)?\//.test(text);
}

/** The name of the file or page that an address leads to; null without one. What follows the path may be secret. */
export function nameInAddress(address: URL | null): string | null {
  const name = address?.pathname.split("/").findLast((part) => part.trim() !== "");
  return name === undefined ? null : percentDecoded(name);
}

/** As it is, when it was coded wrongly. */
export function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
