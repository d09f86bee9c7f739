import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { mediaTypeOf } from "../../../channels/folders/media_names.ts";
import { answerRange } from "../../../media/relay/file_body.ts";
import { originNews } from "../../../web/origin_news.ts";

export interface ServedFile {
  readonly name: string;
  readonly length: number;
  /** From the first byte to the one before `end`. */
  read(start: number, end: number, signal: AbortSignal): AsyncIterable<Uint8Array>;
}

/** Gives each file an address on this machine that nobody can guess and that takes byte ranges. */
export class StreamServer {
  readonly #files = new Map<string, ServedFile>();
  #server: Promise<Server> | null = null;

  /** Call `end` when the file is no longer to be had. */
  async serve(file: ServedFile): Promise<{ url: string; end(): void }> {
    this.#server ??= (async () => {
      const server = createServer((request, response) => void this.#answer(request, response));
      await once(server.listen(0, "127.0.0.1"), "listening");
      return server;
    })();
    const { port } = (await this.#server).address() as AddressInfo;
    const token = randomUUID();
    this.#files.set(token, file);
    // The extension says what it is; a longer name says nothing to a player.
    const extension = /\.\w{1,5}$/.exec(file.name)?.[0] ?? "";
    const url = `http://127.0.0.1:${port}/${token}/video${extension}`;
    originNews.emit("passedOn", new URL(url));
    return {
      url,
      end: () => void this.#files.delete(token),
    };
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const file = this.#files.get(request.url?.split("/")[1] ?? "");
    if (!file || (request.method !== "GET" && request.method !== "HEAD")) {
      response.writeHead(file ? 405 : 404).end();
      return;
    }
    const gone = new AbortController();
    response.once("close", () => gone.abort());
    const type = mediaTypeOf(file.name)?.mimeType ?? "application/octet-stream";
    const { range } = request.headers;
    const { status, headers, body } = answerRange(file.length, type, range, request.method, (first, last) =>
      Readable.from(file.read(first, last + 1, gone.signal), { highWaterMark: 1 }),
    );
    response.writeHead(status, headers);
    if (body === null) {
      response.end();
      return;
    }
    // A player that leaves and a torrent that fails both end the answer early; neither is an error of this server.
    await pipeline(body, response).catch(() => {});
  }
}
