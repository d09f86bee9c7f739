/*
 * Sets up local HTTP servers for tests, each on the loopback address and a port of its own. An
 * answer function decides what a server says: `send` builds one that serves a buffer, whole or by
 * range, and leaves the writing of the body to a delivery function. `serveMedia` puts a media
 * service behind the same kind of server. What `listen` and `serveMedia` return has to be disposed
 * of, or the server keeps running.
 */
import http, { type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { pipeline, Readable } from "node:stream";
import { createMediaService, type MediaServiceOptions } from "../index.ts";

export type Answer = (request: IncomingMessage, response: ServerResponse) => void;

export async function listen(answer: Answer) {
  const server = http.createServer(answer);
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    origin,
    connections: () => new Promise<number>((resolve) => server.getConnections((_, count) => resolve(count))),
    [Symbol.asyncDispose]: async () => {
      // `close` calls back only when no connection is left, so those still open are cut first.
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

/** A plain static server of one file. */
export function send(content: Buffer, deliver = atOnce): Answer {
  return (request, response) => {
    const range = /bytes=(\d+)-(\d*)/.exec(request.headers.range ?? "");
    const from = Number(range?.[1] ?? 0);
    // An open end, as in "bytes=100-", is an empty string, which `||` turns into the last byte and
    // `??` would not.
    const to = Math.min(Number(range?.[2] || content.length - 1), content.length - 1);
    if (from > to) return response.writeHead(416).end();
    const headers = { "content-length": to - from + 1, "content-range": `bytes ${from}-${to}/${content.length}` };
    // Both ends of a range count: "bytes=2-5" has length 4 and is cut out with `subarray(2, 6)`.
    deliver(response.writeHead(range === null ? 200 : 206, headers), content.subarray(from, to + 1));
  };
}

function atOnce(response: ServerResponse, content: Buffer): void {
  response.end(content);
}

/** Some systems deliver all that they were given, even when the line is cut. */
export function bitByBit(response: ServerResponse, content: Buffer): void {
  const length = 64 * 1024;
  const pieces = function* () {
    for (let at = 0; at < content.length; at += length) yield content.subarray(at, at + length);
  };
  // The empty callback takes the error that comes when the other side hangs up early.
  pipeline(Readable.from(pieces()), response, () => {});
}

/** The media service behind a server, as the page reaches it. */
export async function serveMedia(options: Partial<MediaServiceOptions> = {}) {
  const media = createMediaService({ allowFile: () => true, log: () => {}, ...options });
  const server = await listen((request, response) => void media.handle(request, response));
  return {
    media,
    get: (path: string, headers: Record<string, string> = {}) => fetch(server.origin + path, { headers }),
    [Symbol.asyncDispose]: async () => {
      await media.close();
      await server[Symbol.asyncDispose]();
    },
  };
}
