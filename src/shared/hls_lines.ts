/** The lines that say something, one by one: a list of all would double a long playlist. */
export function* playlistLines(text: string): Generator<string> {
  for (const [line] of text.matchAll(/[^\r\n]+/g)) {
    const content = line.trim();
    if (content !== "") yield content;
  }
}

/** What stands after the colon of a tag, by name. Of a repeated name the last value counts. */
export function parseHlsAttributes(text: string): ReadonlyMap<string, string> {
  const attributes = new Map<string, string>();
  // Without the look back, a long line without "=" would take for ever
  for (const [, name, value] of text.matchAll(/(?<![A-Z0-9-])([A-Z0-9-]+)=("[^"]*"|[^,]*)/g)) {
    attributes.set(name!, /^".*"$/s.test(value!) ? value!.slice(1, -1) : value!);
  }
  return attributes;
}
