import { decodeHTML } from "entities/decode";

/** What is meant for other players: a place such as {\an8}, or the time of a word, <00:00:41.500>. */
const codes = /\{\\[^{}]*\}|<\d[\d:.]*>/g;
/** How a word is read, which stands above it in print. Its end may be left out at that of the word or the line. */
const readings = /<rt(?:[.\s][^<>]*)?>[^\n]*?(?:<\/rt>|(?=<\/ruby>|\n)|$)/gi;
/** The brackets around a reading, for players that can't show it above its word. */
const brackets = /<rp(?:[.\s][^<>]*)?>[^<\n]*(?:<\/rp>)?/gi;

/** Of one line. */
export function withoutCueCodes(text: string): string {
  return text.replace(codes, "").replace(brackets, "").replace(readings, "");
}

/** To be called once the marks have been read: what is decoded may look like one. */
export const decodeCueText: (text: string) => string = decodeHTML;

/** Without marks such as <i>. */
export function plainCueText(text: string): string {
  return decodeCueText(withoutCueCodes(text).replace(/<[^<>]*>/g, ""));
}
