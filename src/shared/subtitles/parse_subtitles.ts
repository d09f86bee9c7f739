import { convertAssToSrt } from "./convert_ass.ts";
import { convertMicroDvdToSrt, microDvdLine } from "./convert_micro_dvd.ts";
import { splitSubtitleLines } from "./subtitle_text.ts";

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

const timingLine = /^(\d{1,2}:)?\d{1,2}:\d{2}[,.]\d{1,3}\s*-->\s*(\d{1,2}:)?\d{1,2}:\d{2}[,.]\d{1,3}/;
const assHeader = /^\[(Script Info|V4\+? Styles|Events)\]/i;

export function detectSubtitleFormat(text: string): TarvixSubtitleFormat {
  const first = splitSubtitleLines(text)
    .map((line) => line.trim())
    .find(Boolean);
  if (first === undefined) return "srtOrVtt";
  if (assHeader.test(first) || first.startsWith("Dialogue:")) return "ass";
  return microDvdLine.test(first) ? "microDvd" : "srtOrVtt";
}

/** The cues in the order of the text; none when it holds none. */
export function parseSubtitles(text: string): TarvixSubtitle[] {
  const format = detectSubtitleFormat(text);
  const timed = format === "ass" ? convertAssToSrt(text) : format === "microDvd" ? convertMicroDvdToSrt(text) : text;
  return splitSubtitleLines(timed.replace("\uFEFF", ""))
    .join("\n")
    .split(/\n[ \t]*\n+/)
    .map((block) => block.trim())
    .filter((block) => block !== "" && !/^(NOTE|STYLE|REGION)/.test(block))
    .map(parseSubtitleBlock)
    .filter((cue) => cue !== null);
}

/** Null when the block has no times, or no text after them. */
export function parseSubtitleBlock(block: string): TarvixSubtitle | null {
  const lines = splitSubtitleLines(block).filter((line) => line.trim() !== "");
  const at = lines.findIndex((line) => timingLine.test(line.trim()));
  if (at < 0 || at === lines.length - 1) return null;
  const [start, end] = lines[at]!.split("-->");
  const name = lines[0]!.trim();
  return {
    index: at === 0 || name.startsWith("WEBVTT") ? -1 : /^[+-]?\d+$/.test(name) ? Number(name) : null,
    start: parseSubtitleTime(start!),
    end: parseSubtitleTime(end!),
    texts: lines.slice(at + 1),
  };
}

/** Milliseconds; 0 for what is no time. What follows the time, such as the place of the cue, is passed over. */
export function parseSubtitleTime(text: string): number {
  const [, hours = "0", minutes, seconds, fraction] =
    /^(?:(\d+):)?(\d+):(\d+)[,.](\d+)$/.exec(text.trim().split(/\s/)[0]!) ?? [];
  if (!minutes || !seconds || !fraction) return 0;
  const milliseconds = Number(fraction.padEnd(3, "0").slice(0, 3));
  return ((Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds)) * 1000 + milliseconds;
}
