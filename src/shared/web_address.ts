/** Null unless it is an http or https address. */
export function webAddress(text: string, base?: URL | string): URL | null {
  const address = URL.parse(text, base);
  return address && /^https?:$/.test(address.protocol) ? address : null;
}
