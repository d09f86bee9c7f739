import { convertAssToSrt } from "./convert_ass.ts";
import { convertMicroDvdToSrt, microDvdLine } from "./convert_micro_dvd.ts";
import { splitSubtitleLines } from "./subtitle_text.ts";
import { readTimingLine } from "./subtitle_times.ts";

/** Times in milliseconds. */
export interface TarvixSubtitle {
  /** -1 when the cue begins with its times; null when it has another name than a number. */
  readonly index: number | null;
  readonly start: number;
  readonly end: number;
  /** May hold tags such as <i> and <b>. */
  readonly texts: readonly string[];
}

export type TarvixSubtitleFormat = "srtOrVtt" | "ass" | "microDvd";

const assHeader = /^\[(Script Info|V4\+? Styles|Events)\]/i;

function detectSubtitleFormat(text: string): TarvixSubtitleFormat {
  const first = /\S.*/.exec(text.replace(/^\uFEFF/, ""))?.[0].trimEnd() ?? "";
  if (assHeader.test(first) || first.startsWith("Dialogue:")) return "ass";
  return microDvdLine.test(first) ? "microDvd" : "srtOrVtt";
}

/** The cues in the order of the text; none when it holds none. */
export function parseSubtitles(text: string): TarvixSubtitle[] {
  const format = detectSubtitleFormat(text);
  const timed = format === "ass" ? convertAssToSrt(text) : format === "microDvd" ? convertMicroDvdToSrt(text) : text;
  const lines = splitSubtitleLines(timed.replace("\uFEFF", ""));
  const cues: TarvixSubtitle[] = [];
  for (let at = 0; at < lines.length; at++) {
    const from = at;
    while (at < lines.length && !isSeparator(lines[at]!)) at++;
    const cue = at - from < 2 ? null : parseSubtitleBlock(lines, from, at);
    if (cue) cues.push(cue);
  }
  return cues;
}

/** Null when there are no times from `from` to `end`, or no text after them. */
function parseSubtitleBlock(lines: readonly string[], from: number, end: number): TarvixSubtitle | null {
  const name = lines[from]!;
  if (/^\s*(NOTE|STYLE|REGION)/.test(name)) return null;
  for (let at = from; at < end - 1; at++) {
    const times = readTimingLine(lines[at]!);
    if (!times) continue;
    const texts = lines.slice(at + 1, end).filter((line) => !isBlank(line));
    if (texts.length === 0) return null;
    const index = at === from || name.startsWith("WEBVTT") ? -1 : /^\s*[+-]?\d+\s*$/.test(name) ? Number(name) : null;
    return { index, start: times.start, end: times.end, texts };
  }
  return null;
}

/** An empty line, or one of spaces and tabs. */
function isSeparator(line: string): boolean {
  return line === "" || (line.charCodeAt(0) <= 32 && /^[ \t]*$/.test(line));
}

function isBlank(line: string): boolean {
  // Letters of most languages, and marks such as "<" and "-", need no closer look
  const first = line.charCodeAt(0);
  return (first <= 32 || first === 0xa0 || first >= 0x1680) && line.trim() === "";
}
