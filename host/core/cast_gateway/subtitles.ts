import { open } from "node:fs/promises";
import { decodeCueText, withoutCueCodes } from "../../../src/shared/subtitles/cue_text.ts";
import { largestSubtitle } from "../../../src/shared/subtitles/files/subtitle_file_names.ts";
import { unpackSubtitleFile } from "../../../src/shared/subtitles/files/unpack_subtitles.ts";
import { parseSubtitles } from "../../../src/shared/subtitles/parse_subtitles.ts";
import { formatSrtTimestamp, writeConvertedCuesAsSrt } from "../../../src/shared/subtitles/write_srt.ts";
import { GatewayFailure } from "./gateway_failure.ts";

/** All but those that every receiver knows. */
const otherTags = /<(?!\/?[ibu]>)[^<>]*>/gi;

/** The one kind of subtitles that all receivers read, of a file of any kind. */
export function webVttOf(name: string, bytes: Uint8Array, language: string | null = null): string {
  const [file] = unpackSubtitleFile(name, bytes, language);
  const text = file?.text.replace(/^\uFEFF/, "") ?? "";
  if (text.startsWith("WEBVTT")) return text;
  const cues = parseSubtitles(text).map(({ start, end, texts }) => {
    const lines = texts.map(plainTags).filter((line) => line.trim() !== "");
    return `${vttTime(start)} --> ${vttTime(end)}\n${lines.join("\n")}\n`;
  });
  if (cues.length === 0) throw new GatewayFailure("notMedia", "There are no subtitles in this file.");
  return `WEBVTT\n\n${cues.join("\n")}`;
}

/** Of WebVTT. */
export function srtOf(webVtt: string): string {
  const textOf = (lines: readonly string[]) =>
    decodeCueText(lines.map(withoutCueCodes).join("\n").replace(otherTags, ""));
  return writeConvertedCuesAsSrt(parseSubtitles(webVtt).map((cue) => ({ ...cue, text: textOf(cue.texts) })));
}

export async function readSubtitleFile(path: string): Promise<Uint8Array> {
  const file = await open(path);
  try {
    if ((await file.stat()).size > largestSubtitle) throw new GatewayFailure("notMedia", "The file is too long.");
    return await file.readFile();
  } finally {
    await file.close();
  }
}

function vttTime(milliseconds: number): string {
  return formatSrtTimestamp(milliseconds).replace(",", ".");
}

/** Other tags would be shown as text. */
function plainTags(line: string): string {
  const parts = withoutCueCodes(line)
    .replace(otherTags, "")
    .split(/(<\/?[ibu]>)/i);
  // Every second one is a tag
  return parts.map((part, place) => (place % 2 === 1 ? part : escapedText(decodeCueText(part)))).join("");
}

function escapedText(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll("-->", "→");
}
