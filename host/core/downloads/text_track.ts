import { readFile } from "node:fs/promises";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import { plainCueText } from "../../../src/shared/subtitles/cue_text.ts";
import { decodeSubtitleBytes } from "../../../src/shared/subtitles/decode_subtitle_bytes.ts";
import { parseSubtitles } from "../../../src/shared/subtitles/parse_subtitles.ts";
import { MediaInput } from "../../media/converter/media_input.ts";
import { boxes } from "../../media/mp4/boxes.ts";
import type { TextCue } from "./text_cue.ts";
import { readTtmlCues } from "./ttml_cues.ts";

/**
 * The cues of a subtitle file, or of the text track of an MP4 file, perhaps none; in the order of time, one at a time.
 * `filmStartMs`: what such a track counts as the beginning of the film. `language`: a tag, which tells the letters of old
 * texts.
 */
export async function readTextTrack(
  path: string,
  filmStartMs: number,
  language: string | null = null,
): Promise<TextCue[]> {
  const bytes = await readFile(path);
  const isMp4 = /^(ftyp|styp|moov|sidx)$/.test(bytes.toString("latin1", 4, 8));
  const cues = isMp4 ? await cuesOfMp4(path, filmStartMs) : cuesOfText(decodeSubtitleBytes(bytes, language));
  // What lasts into the next piece stands in both
  const different = new Map(cues.map((cue) => [JSON.stringify(cue), { ...cue, text: plainText(cue.text) }]));
  return oneAtATime([...different.values()]);
}

function cuesOfText(text: string): TextCue[] {
  if (isTtml(text)) return readTtmlCues(text);
  if (!/^\uFEFF?WEBVTT|-->/.test(text)) throw new DownloadFault("unreadable_subtitle");
  return parseSubtitles(text).map(({ start, end, texts }) => ({ startMs: start, endMs: end, text: texts.join("\n") }));
}

function isTtml(text: string): boolean {
  return /<(?:\w+:)?tt[\s>]/.test(text.slice(0, 2000));
}

/** An MP4 track knows no tags. */
function plainText(text: string): string {
  return plainCueText(text)
    .split("\n")
    .map((line) => line.trim())
    .join("\n");
}

/** Each packet holds a TTML document, or boxes: "vttc" for a cue, with its text in "payl". */
async function cuesOfMp4(path: string, filmStartMs: number): Promise<TextCue[]> {
  const input = await MediaInput.openFile(path);
  try {
    const cues: TextCue[] = [];
    for (let packet = await input.read(); packet; packet = await input.read()) {
      const stream = input.streams[packet.streamIndex]!;
      const time = input.timeOf(packet.pts, stream);
      const { num, den } = stream.timeBase;
      if (time === null || !packet.data) continue;
      const startMs = Math.max(0, time + input.startMs - filmStartMs);
      const endMs = startMs + (Number(packet.duration) * num * 1000) / den;
      const document = packet.data.toString();
      if (isTtml(document)) {
        const moved = (ms: number) => Math.max(0, ms - filmStartMs);
        for (const cue of readTtmlCues(document)) {
          cues.push({ ...cue, startMs: moved(cue.startMs), endMs: moved(cue.endMs) });
        }
        continue;
      }
      if (!/^vtt[ce]$/.test(packet.data.toString("latin1", 4, 8))) throw new DownloadFault("unreadable_subtitle");
      const texts = contentsOf(packet.data, "vttc").flatMap((cue) => contentsOf(cue, "payl"));
      if (texts.length > 0) cues.push({ startMs, endMs, text: texts.map((text) => text.toString()).join("\n") });
    }
    return cues;
  } finally {
    await input.close();
  }
}

/** Of each box of that type. */
function contentsOf(data: Buffer, type: string): Buffer[] {
  const found = boxes(data, { start: 0, end: data.length }).filter((box) => box.type === type);
  return found.map(({ start, end }) => data.subarray(start, end));
}

/** An MP4 track shows one text at any time. Gaps hold an empty one, or the text before would stay. */
function oneAtATime(cues: readonly TextCue[]): TextCue[] {
  if (cues.length === 0) return [];
  const moments = [...new Set([0, ...cues.flatMap(({ startMs, endMs }) => [startMs, endMs])])].sort((a, b) => a - b);
  const sorted = cues.toSorted((a, b) => a.startMs - b.startMs);
  const samples: TextCue[] = [];
  let shown: TextCue[] = [];
  let next = 0;
  for (const [place, startMs] of moments.slice(0, -1).entries()) {
    shown = shown.filter((cue) => cue.endMs > startMs);
    while (next < sorted.length && sorted[next]!.startMs <= startMs) shown.push(sorted[next++]!);
    samples.push({ startMs, endMs: moments[place + 1]!, text: shown.map(({ text }) => text).join("\n") });
  }
  return samples;
}
