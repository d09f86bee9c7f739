/*
 * Serves registered sources over HTTP on the loopback address. A source that is a single file gets
 * an address with its token in the path, while a playlist is asked for through the server as a
 * proxy, with the token in a header. Both ways meet in #serve, which finds the source and leaves
 * the answer to the relay. The server starts with the first address that needs it.
 */
import http, { type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { MediaAddress } from "./converter/messages.ts";
import { MediaFault } from "./media_fault.ts";
import { mediaPath, readMediaPath } from "./media_paths.ts";
import { nameForConverter, originalAddress } from "./relay/playlist_parts.ts";
import { answerFault, type Relay } from "./relay/relay.ts";
import type { RegisteredSource, SourceRegistry } from "./source_registry.ts";

/** Names the source that a part belongs to. */
const playlistHeader = "x-playlist";

/** Where the converting processes read their media from: a server for this machine alone, started when it is needed. */
export class ConverterDoor {
  readonly #registry: SourceRegistry;
  readonly #relay: Relay;
  #server: Promise<http.Server> | null = null;

  constructor(registry: SourceRegistry, relay: Relay) {
    this.#registry = registry;
    this.#relay = relay;
  }

  /** Of a playlist the converting process asks for the parts too. */
  async addressFor(source: RegisteredSource): Promise<MediaAddress> {
    if (!source.isPlaylist) return { url: await this.fileAddress(source), through: null };
    // The parts of a playlist have addresses without a token, so the header has to tell whose they
    // are.
    const through = { proxy: await this.#origin(), header: `${playlistHeader}: ${source.token}` };
    return { url: nameForConverter(source.url), through };
  }

  /** Of the source alone, as a file. */
  async fileAddress({ token }: RegisteredSource): Promise<string> {
    return `${await this.#origin()}${mediaPath(token, "source")}`;
  }

  async close(): Promise<void> {
    const server = await this.#server;
    this.#server = null;
    // The server reports its end once every connection is gone, so open ones are cut rather than
    // waited for.
    server?.closeAllConnections();
    await new Promise<void>((resolve) => (server === null ? resolve() : server.close(() => resolve())));
  }

  async #origin(): Promise<string> {
    // The promise is stored before the server listens, so that callers who come at the same time
    // share one server. Port 0 lets the system choose a free port, which is read back below.
    this.#server ??= new Promise((resolve, reject) => {
      const server = http.createServer((request, response) => void this.#serve(request, response));
      server.once("error", reject);
      server.listen(0, "127.0.0.1", () => resolve(server));
    });
    const { port } = (await this.#server).address() as AddressInfo;
    return `http://127.0.0.1:${port}`;
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const source = this.#registry.find(String(request.headers[playlistHeader]));
    if (source?.isPlaylist) {
      return this.#relay.serveConverter(source, originalAddress(request.url!), request, response);
    }
    const own = this.#registry.find(readMediaPath(request.url!)?.token ?? "");
    if (own === undefined) answerFault(response, new MediaFault("http_404"));
    else await this.#relay.serveConverter(own, null, request, response);
  }
}
