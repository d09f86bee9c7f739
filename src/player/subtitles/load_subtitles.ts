import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { decodeSubtitleBytes } from "../../shared/subtitles/decode_subtitle_bytes.ts";
import { parseSubtitles, type TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import { downloadSubtitle } from "./download_subtitle.ts";
import type { TarvixSubtitlesSource } from "./subtitle_source.ts";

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
  switch (source.type) {
    case "memory":
      if (source.content === null) throw new TypeError("There is no text");
      return parseSubtitles(source.content);
    case "file":
      return loadEach(source, readFile);
    case "network":
      return loadEach(source, async (url) => {
        const { bytes } = await downloadSubtitle(url, Object.fromEntries(source.headers ?? []));
        return bytes;
      });
    default:
      return [];
  }
}

async function loadEach({ urls }: TarvixSubtitlesSource, read: (url: string) => Promise<Uint8Array | null>) {
  if (urls === null) throw new TypeError("There is no address");
  const cues: TarvixSubtitle[] = [];
  for (const url of urls) {
    const bytes = await read(url);
    // One by one: a long stream has thousands of cues
    if (bytes !== null) for (const cue of parseSubtitles(decodeSubtitleBytes(bytes))) cues.push(cue);
  }
  return cues;
}

async function readFile(path: string): Promise<Uint8Array | null> {
  const { files } = platform();
  if ((await files.status(path)) !== null) return files.read(path);
  log(`${path} doesn't exist!`);
  return null;
}
