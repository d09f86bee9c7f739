/*
 * Turns MicroDVD subtitles into SRT: each line's frame numbers become milliseconds by the frame
 * rate, and its codes become italics or vanish. The rate must be settled before the first cue is
 * timed, so only the first line that fits the pattern may give it.
 */
import { replaceClosed } from "../replace_closed.ts";
import { cleanCueLines, splitSubtitleLines } from "./subtitle_text.ts";
import { type ConvertedCue, writeConvertedCuesAsSrt } from "./write_srt.ts";

export const microDvdLine = /^\{(\d+)\}\{(\d*)\}(.*)$/;
const standardRates = [24000 / 1001, 24, 25, 30000 / 1001, 30, 50, 60000 / 1001, 60];

/** Times are counted in frames; the first line may say how many there are in a second. */
export function convertMicroDvdToSrt(text: string): string {
  const cues: ConvertedCue[] = [];
  let frameRate = standardRates[0]!;
  let mayTellRate = true;
  for (const line of splitSubtitleLines(text)) {
    const [, first, last, words = ""] = microDvdLine.exec(line.trim()) ?? [];
    if (first === undefined) continue;
    const start = Number(first);
    // An empty second brace, as in "{100}{}Hello", leaves the end open.
    const end = last ? Number(last) : null;
    // "{1}{1}25" sets 25 frames a second, whereas "{1}{1}Hello" gives no rate and stays a cue.
    const rate = mayTellRate && start <= 1 && (end ?? 0) <= 1 ? snapFrameRate(words) : null;
    mayTellRate = false;
    if (rate !== null) {
      frameRate = rate;
      continue;
    }
    // At 24 frames a second, frame 240 is at 10000 ms.
    const time = (frame: number) => Math.round((frame * 1000) / frameRate);
    const converted = convertWords(words);
    if (converted) cues.push({ start: time(start), end: end === null ? null : time(end), text: converted });
  }
  return writeConvertedCuesAsSrt(cues);
}

/** A rate near a standard one is that one; null for what is no frame rate. */
function snapFrameRate(words: string): number | null {
  const rate = Number(words.trim().replace(",", ".") || Number.NaN);
  // Written as a negation so that NaN is refused too.
  if (!(rate >= 10 && rate <= 120)) return null;
  // The tolerance of 0.05 % takes 23.98 for 24000/1001 yet keeps 24 apart, which is 0.1 % away.
  return standardRates.find((standard) => Math.abs(standard - rate) / standard < 0.0005) ?? rate;
}

/**
 * The vertical bar parts the lines. "{y:i}" slants its own line, "{Y:i}" the following ones too,
 * and a leading slash its own.
 */
function convertWords(words: string): string {
  let isAllItalic = false;
  const lines = words.split("|").map((part) => {
    let isItalic = isAllItalic;
    let line = replaceClosed(part, "}", /\{([a-zA-Z]):([^}]*)\}/g, (_, key = "", value = "") => {
      if (/y/i.test(key) && /i/i.test(value)) {
        isItalic = true;
        if (key === "Y") isAllItalic = true;
      }
      return "";
    }).trim();
    if (line.startsWith("/")) {
      isItalic = true;
      line = line.slice(1).trim();
    }
    return isItalic && line ? `<i>${line}</i>` : line;
  });
  return cleanCueLines(lines.join("\n"));
}
