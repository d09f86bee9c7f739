/** Null unless it is an http or https address. */
export function webAddress(text: string, base?: URL | string): URL | null {
  const address = URL.parse(text, base);
  return address && /^https?:$/.test(address.protocol) ? address : null;
}

/** Whether it is one as people write it, with both slashes and a host. */
export function isWholeWebAddress(text: string): boolean {
  return /^https?:\/\/[^/]/i.test(text) && URL.canParse(text);
}
