const [zero, colon, comma, dot, space, tab] = [..."0:,. \t"].map((character) => character.charCodeAt(0));

/**
 * Start and end, in milliseconds, of a line such as "00:01.5 --> 01:00:02,000 align:start"; null for any other line.
 * Written by hand: a film has thousands of them, and a pattern takes several times as long.
 */
export function readTimingLine(line: string): { readonly start: number; readonly end: number } | null {
  const arrow = line.indexOf("-->");
  if (arrow < 0) return null;
  const start = readTime(line, 0, arrow);
  const end = start === null ? null : readTime(line, arrow + 3, null);
  return start === null || end === null ? null : { start, end };
}

/** Hours may be missing. `end`: nothing but white space may stand before it; null: anything may follow. */
function readTime(line: string, from: number, end: number | null): number | null {
  let at = from;
  while (isSpace(line.charCodeAt(at))) at++;
  let seconds = 0;
  for (let part = 0; part < 3; part++) {
    const begin = at;
    let value = 0;
    for (let digit = digitAt(line, at); digit >= 0; digit = digitAt(line, ++at)) value = value * 10 + digit;
    const length = at - begin;
    seconds = seconds * 60 + value;
    const mark = line.charCodeAt(at++);
    if (length === 0 || length > 2) return null;
    if (mark === colon) continue;
    if (part === 0 || length !== 2 || (mark !== comma && mark !== dot)) return null;
    return readFraction(line, at, end, seconds);
  }
  return null;
}

function readFraction(line: string, from: number, end: number | null, seconds: number): number | null {
  let at = from;
  let ms = 0;
  for (let weight = 100; weight >= 1 && digitAt(line, at) >= 0; weight /= 10) ms += digitAt(line, at++) * weight;
  if (at === from) return null;
  if (end !== null) while (at < end && isSpace(line.charCodeAt(at))) at++;
  return end === null || at === end ? seconds * 1000 + ms : null;
}

/** Below 0: there is no digit. */
function digitAt(line: string, at: number): number {
  const digit = line.charCodeAt(at) - zero!;
  return digit <= 9 ? digit : -1;
}

function isSpace(code: number): boolean {
  return code === space || code === tab;
}
