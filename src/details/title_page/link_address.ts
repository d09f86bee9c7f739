const openable = new Set(["http:", "https:", "mailto:"]);

/** What a link from outside leads to; null for one that must not be opened, such as a script. */
export function linkAddress(text: string): string | null {
  const url = URL.parse(text);
  return url && openable.has(url.protocol) ? url.href : null;
}
