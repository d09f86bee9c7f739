import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { decodeSubtitleBytes } from "../../shared/subtitles/decode_subtitle_bytes.ts";
import { parseSubtitles, type TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import type { TarvixSubtitlesSource } from "./subtitle_source.ts";

const largestFile = 32 * 1024 * 1024;
const connectTimeoutMs = 15_000;
const receiveTimeoutMs = 40_000;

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
      return loadEach(source, (url) => download(url, source.headers));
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

async function download(url: string, headers: ReadonlyMap<string, string> | null): Promise<Uint8Array> {
  const answer = await platform()
    .createHttpClient()
    .request({
      url,
      headers: Object.fromEntries(headers ?? []),
      connectTimeoutMs,
      receiveTimeoutMs,
      maxBytes: largestFile,
    });
  if (answer.status >= 200 && answer.status <= 299) return answer.bytes();
  await answer.body.cancel();
  throw new Error(`Subtitle download failed (HTTP ${answer.status})`);
}
