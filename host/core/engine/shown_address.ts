/** Without query, fragment and password, which only the site and the viewer should know. */
export function shownAddress(address: string): string {
  return address.replace(/[?#].*/s, "").replace(/^(https?:\/\/)[^/]*@/i, "$1");
}

/** The text with each of its addresses as it may be shown. */
export function withShownAddresses(text: string): string {
  return text.replace(/https?:\/\/[^\s?"'`]+(\?[^\s"'`)]*)?/gi, (address) => shownAddress(address));
}
