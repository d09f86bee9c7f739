export interface HlsLine {
  /** From 1; empty lines count too. */
  readonly number: number;
  /** Without white space around it, and never empty. */
  readonly text: string;
  /** Such as "#EXTINF"; null for an address. */
  readonly tag: string | null;
  /** What stands after the tag's colon. */
  readonly value: string;
}

export function isHls(text: string): boolean {
  return text.trimStart().startsWith("#EXTM3U");
}

/** The lines that say something, one by one: a list of all would double a long playlist. */
export function* hlsLines(text: string): Generator<HlsLine> {
  for (let start = 0, number = 1; start < text.length; number++) {
    const end = endOfLine(text, start);
    const line = text.slice(start, end).trim();
    if (line !== "") yield line.startsWith("#") ? tagLine(number, line) : { number, text: line, tag: null, value: "" };
    start = afterLine(text, end);
  }
}

/** Tells, before anything is kept of it, how long a playlist is. Empty lines count too. */
export function countHlsLines(text: string): number {
  let count = 0;
  for (let start = 0; start < text.length; count++) start = afterLine(text, endOfLine(text, start));
  return count;
}

/** What stands after the colon of a tag, by name. Of a repeated name the last value counts. */
export function parseHlsAttributes(text: string): ReadonlyMap<string, string> {
  const attributes = new Map<string, string>();
  // Without the look back, a long line without "=" would take for ever
  for (const [, name, quoted, value] of text.matchAll(/(?<![A-Z0-9-])([A-Z0-9-]+)=(?:"([^"]*)"|([^,]*))/g)) {
    attributes.set(name!, quoted ?? value!);
  }
  return attributes;
}

function tagLine(number: number, text: string): HlsLine {
  const colon = text.indexOf(":");
  return colon < 0
    ? { number, text, tag: text, value: "" }
    : { number, text, tag: text.slice(0, colon), value: text.slice(colon + 1) };
}

function endOfLine(text: string, start: number): number {
  let end = start;
  while (end < text.length && text.charCodeAt(end) !== 10 && text.charCodeAt(end) !== 13) end++;
  return end;
}

function afterLine(text: string, end: number): number {
  return text.startsWith("\r\n", end) ? end + 2 : end + 1;
}
