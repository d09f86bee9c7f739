import { errorText, log } from "../../shared/log.ts";
import { parseSubtitles, type TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { readSubtitleFile } from "./read_subtitle_file.ts";

/** The cues of a source in the order of its files; none when one of them can't be had. */
export async function loadSubtitles(source: TarvixSubtitlesSource): Promise<readonly TarvixSubtitle[]> {
  try {
    return await readSubtitles(source);
  } catch (error) {
    log(`Failed to read subtitles from ${source.type}: ${errorText(error)}`);
    return [];
  }
}

/** Fails when one of the files can't be had. */
export async function readSubtitles(source: TarvixSubtitlesSource): Promise<readonly TarvixSubtitle[]> {
  const { type, content, urls } = source;
  if (type === "memory") {
    if (content === null) throw new TypeError("There is no text");
    return parseSubtitles(content);
  }
  if (type !== "file" && type !== "network") return [];
  if (urls === null) throw new TypeError("There is no address");
  const cues: TarvixSubtitle[] = [];
  for (const url of urls) {
    const text = await readSubtitleFile(url, source);
    if (text === null) log(`${url} doesn't exist!`);
    // One by one: a long stream has thousands of cues
    else for (const cue of parseSubtitles(text)) cues.push(cue);
  }
  return cues;
}
