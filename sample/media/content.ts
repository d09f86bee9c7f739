/*
 * Sends content over HTTP, whole or as one range of bytes, so that a player can seek. Files and
 * buffers are both wrapped as Content, whose read opens a stream of just the wanted bytes. send
 * first answers a matching If-None-Match with 304, then lets If-Range decide whether the Range
 * header counts, and after that picks 200, 206 or 416.
 */
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

/** There is nothing under an address. */
export class NotThere extends Error {}

/** Something that can be sent, whole or in part. */
export type Content = {
  type: string;
  size: number;
  /** Stays the same as long as the bytes do. */
  tag: string;
  modified: Date;
  /** Both ends included. */
  read(from: number, to: number): Readable;
};

const types: Record<string, string> = {
  ".mp4": "video/mp4",
  ".m4s": "video/iso.segment",
  ".mkv": "video/x-matroska",
  ".m3u8": "application/vnd.apple.mpegurl",
  ".mpd": "application/dash+xml",
  ".vtt": "text/vtt; charset=utf-8",
  ".srt": "application/x-subrip; charset=utf-8",
  ".ass": "text/x-ssa; charset=utf-8",
  ".torrent": "application/x-bittorrent",
  ".txt": "text/plain; charset=utf-8",
};

export function typeOf(name: string): string {
  // Without a dot the index is -1, and slice takes the last character, which matches no entry, so
  // the general type is used.
  return types[name.slice(name.lastIndexOf("."))] ?? "application/octet-stream";
}

export async function fileContent(path: string): Promise<Content> {
  const { size, mtime } = await stat(path);
  return {
    type: typeOf(path),
    size,
    tag: `${size.toString(36)}-${mtime.getTime().toString(36)}`,
    modified: mtime,
    read: (start, end) => createReadStream(path, { start, end }),
  };
}

/**
 * Bytes in memory have no file date, so they share the time at which this module was loaded.
 */
const started = new Date();

export function bytesContent(bytes: Buffer, type: string, tag = `${bytes.length.toString(36)}`): Content {
  // subarray leaves out its end while read includes it, hence the + 1.
  const read = (from: number, to: number) => Readable.from([bytes.subarray(from, to + 1)]);
  return { type, size: bytes.length, tag, modified: started, read };
}

type Range = { from: number; to: number } | "whole" | "outside";

/** One range is served; what is none, or several at once, gets everything. */
export function readRange(header: string | undefined, size: number): Range {
  const found = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? "");
  if (!found || (found[1] === "" && found[2] === "")) return "whole";
  // The last bytes are wanted: bytes=-500 of 2000 gives 1500 to 1999.
  if (found[1] === "") {
    const length = Math.min(size, Number(found[2]));
    return length === 0 ? "outside" : { from: size - length, to: size - 1 };
  }
  const from = Number(found[1]);
  const to = found[2] === "" ? size - 1 : Math.min(size - 1, Number(found[2]));
  // Compares the end as it was sent, not the shortened one: bytes=3000-4000 of 2000 is outside,
  // though its shortened end, 1999, lies before 3000.
  if (found[2] !== "" && Number(found[2]) < from) return "whole";
  return from >= size ? "outside" : { from, to };
}

export async function send(request: IncomingMessage, response: ServerResponse, content: Content): Promise<void> {
  const { size } = content;
  const tag = `"${content.tag}"`;
  response.setHeader("Accept-Ranges", "bytes");
  response.setHeader("Content-Type", content.type);
  response.setHeader("ETag", tag);
  response.setHeader("Last-Modified", content.modified.toUTCString());
  if (request.headers["if-none-match"] === tag) {
    response.writeHead(304).end();
    return;
  }
  const condition = request.headers["if-range"];
  // A condition that no longer matches means that the player's part is of other bytes, so it gets
  // everything anew.
  const isSame = !condition || condition === tag || condition === content.modified.toUTCString();
  const range = isSame ? readRange(request.headers.range, size) : "whole";
  if (range === "outside") {
    response.writeHead(416, { "Content-Range": `bytes */${size}` }).end();
    return;
  }
  const { from, to } = range === "whole" ? { from: 0, to: size - 1 } : range;
  response.setHeader("Content-Length", to - from + 1);
  if (range === "whole") response.writeHead(200);
  else response.writeHead(206, { "Content-Range": `bytes ${from}-${to}/${size}` });
  // Empty content runs from 0 to -1: its length is 0, and there is nothing to read.
  if (request.method === "HEAD" || to < from) {
    response.end();
    return;
  }
  try {
    await pipeline(content.read(from, to), response);
  } catch (error) {
    if (!response.destroyed) throw error; // a player that has seen enough just hangs up
  }
}
