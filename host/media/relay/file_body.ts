/*
 * Answers a request for a local file with status, headers and a stream, including single byte
 * ranges. `readFileRange` opens the file and owns its handle until a stream takes over;
 * `answerRange` decides on the answer without touching files, and gets the bytes through the
 * `read` callback. Failures to open become a `MediaFault`, whereas a range outside the file is an
 * ordinary 416 answer.
 */
import { open } from "node:fs/promises";
import { extname } from "node:path";
import type { Readable } from "node:stream";
import { dashType, hlsType } from "../../../src/shared/playlist_types.ts";
import { parseRange } from "../../web/byte_range.ts";
import { MediaFault } from "../media_fault.ts";

/**
 * `length` is the size of the whole file, even when a range is answered. `body` is null for HEAD,
 * for 416 and for an empty file.
 */
export type FileAnswer = {
  status: 200 | 206 | 416;
  headers: Record<string, string>;
  length: number;
  body: Readable | null;
};

/**
 * Keys are in lower case, as the extension is lowered before the lookup.
 */
const types: Record<string, string> = {
  ".mp4": "video/mp4",
  ".m4v": "video/mp4",
  ".mov": "video/quicktime",
  ".webm": "video/webm",
  ".mkv": "video/x-matroska",
  ".ts": "video/mp2t",
  ".m3u8": hlsType,
  ".mpd": dashType,
  ".mp3": "audio/mpeg",
  ".m4a": "audio/mp4",
  ".aac": "audio/aac",
  ".ogg": "audio/ogg",
  ".opus": "audio/ogg",
  ".flac": "audio/flac",
  ".wav": "audio/wav",
  ".vtt": "text/vtt",
};

/** Reads a file the way a static server answers it: whole, or the one range asked for. */
export async function readFileRange(path: string, range: string | undefined, method: string): Promise<FileAnswer> {
  const file = await open(path).catch((error: NodeJS.ErrnoException) => {
    throw new MediaFault(error.code === "ENOENT" ? "gone" : "unreachable", error.code);
  });
  try {
    const stats = await file.stat();
    if (!stats.isFile()) throw new MediaFault("not_media", "not a file");
    const type = types[extname(path).toLowerCase()] ?? "application/octet-stream";
    const answer = answerRange(stats.size, type, range, method, (start, end) =>
      file.createReadStream({ start, end, highWaterMark: 256 * 1024 }),
    );
    // A stream closes the handle itself when it ends or is destroyed; without one it has to be
    // closed here.
    if (answer.body === null) await file.close();
    return answer;
  } catch (error) {
    await file.close().catch(() => {});
    throw error;
  }
}

/** `read` gets the first and the last byte. */
export function answerRange(
  length: number,
  type: string,
  range: string | undefined,
  method: string,
  read: (start: number, end: number) => Readable,
): FileAnswer {
  const part = range === undefined ? null : parseRange(range, length);
  const headers: Record<string, string> = { "content-type": type, "accept-ranges": "bytes" };
  if (part === "outside") {
    return { status: 416, headers: { ...headers, "content-range": `bytes */${length}` }, length, body: null };
  }
  // Both ends are inclusive: 0 to 99 makes 100 bytes. An empty file gives an end of -1, hence a
  // content length of 0 and no read.
  const [start, end] = part ?? [0, length - 1];
  headers["content-length"] = String(end - start + 1);
  if (part !== null) headers["content-range"] = `bytes ${start}-${end}/${length}`;
  const body = method === "HEAD" || end < start ? null : read(start, end);
  return { status: part === null ? 200 : 206, headers, length, body };
}
