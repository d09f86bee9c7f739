import type { IncomingMessage, ServerResponse } from "node:http";
import type { Readable } from "node:stream";
import { totalLength } from "../byte_reader.ts";
import { MediaFault } from "../media_fault.ts";
import type { RegisteredSource } from "../source_registry.ts";
import { answerRange, type FileAnswer, readFileRange } from "./file_body.ts";
import { askOrigin, type OriginConnections, type OriginLimits, type OriginRequest } from "./origin_request.ts";
import { Spool } from "./spool.ts";

export type RelayOptions = {
  allowFile(path: string): boolean | Promise<boolean>;
  limits: OriginLimits;
  connections: OriginConnections;
  /** Called with every status of an origin. */
  onStatus(source: RegisteredSource, status: number): void;
};

/** Headers of the origin that describe the medium. Everything else, cookies above all, stays here. */
const PASSED_ON = ["content-type", "content-length", "content-range", "accept-ranges", "last-modified", "etag", "date"];

/** Whatever the origin sends, it never runs as a page of the host. */
const HARMLESS = {
  "cache-control": "no-store",
  "content-security-policy": "sandbox; default-src 'none'",
  "x-content-type-options": "nosniff",
};

/** Answers requests for a registered source with what its origin answers. */
export class Relay {
  readonly #options: RelayOptions;

  constructor(options: RelayOptions) {
    this.#options = options;
  }

  async serve(source: RegisteredSource, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const method = request.method ?? "GET";
    if (method !== "GET" && method !== "HEAD" && !(method === "POST" && source.contentHint === "licence")) {
      response.writeHead(405, { allow: "GET, HEAD" }).end();
      return;
    }
    try {
      if (source.kind === "file") await this.#serveFile(source, request, response);
      else await this.#serveNetwork(source, request, response, method);
    } catch (error) {
      if (response.destroyed) return;
      const fault = error instanceof MediaFault ? error : new MediaFault("unreachable");
      source.fault = fault;
      answerFault(response, fault);
    }
  }

  async #serveFile(source: RegisteredSource, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = source.url;
    if (!(await this.#options.allowFile(path))) throw new MediaFault("http_403", "file not allowed");
    const answer = await readFileRange(path, request.headers.range, request.method ?? "GET");
    try {
      this.#keepLength(source, answer.length);
    } catch (error) {
      answer.body?.destroy();
      throw error;
    }
    source.fault = null;
    await this.#sendPart(source, answer, response);
  }

  async #sendPart(source: RegisteredSource, answer: FileAnswer, response: ServerResponse): Promise<void> {
    response.writeHead(answer.status, { ...HARMLESS, ...answer.headers });
    if (answer.body === null) response.end();
    else await this.#pump(source, answer.body, response, Number(answer.headers["content-length"]));
  }

  async #serveNetwork(
    source: RegisteredSource,
    request: IncomingMessage,
    response: ServerResponse,
    method: "GET" | "HEAD" | "POST",
  ): Promise<void> {
    const { range } = request.headers;
    if (source.spool !== null) return this.#serveSpool(source, source.spool, range, method, response);
    const gone = new AbortController();
    const leave = () => gone.abort();
    response.once("close", leave);
    const requestHeaders: Record<string, string> = {};
    for (const name of ["range", "if-range", "content-type"] as const) {
      const value = request.headers[name];
      if (typeof value === "string") requestHeaders[name] = value;
    }
    const { response: answer, finalAddress } = await this.#ask(source, {
      method,
      requestHeaders,
      signal: gone.signal,
      ...(method === "POST" ? { body: request } : {}),
    });
    const status = answer.statusCode ?? 502;
    try {
      if (status === 206 || status === 416) this.#keepLength(source, totalLength(answer.headers["content-range"]));
      // What was never read in parts, such as a live playlist, may grow
      else if (status === 200 && source.length !== null && answer.headers["content-length"] !== undefined) {
        this.#keepLength(source, Number(answer.headers["content-length"]));
      }
    } catch (error) {
      answer.destroy();
      throw error;
    }
    source.fault = status >= 400 && status !== 416 ? new MediaFault(`http_${status}`) : null;
    this.#options.onStatus(source, status);
    const wholeLength = Number(answer.headers["content-length"] ?? 0);
    if (range !== undefined && status === 200 && source.pinned && wholeLength > 0) {
      const spool = source.spool ?? (await this.#spool(source, answer, wholeLength));
      if (spool !== null) {
        response.off("close", leave);
        return this.#serveSpool(source, spool, range, method, response);
      }
    }
    const headers: Record<string, string> = { ...HARMLESS, "x-final-address": finalAddress };
    for (const name of PASSED_ON) {
      const value = answer.headers[name];
      if (typeof value === "string") headers[name] = value;
    }
    response.writeHead(status, headers);
    const length = answer.headers["content-length"];
    await this.#pump(source, answer, response, method === "HEAD" || length === undefined ? null : Number(length));
  }

  #ask(source: RegisteredSource, request: Pick<OriginRequest, "method" | "requestHeaders" | "signal" | "body">) {
    const { limits, connections } = this.#options;
    return askOrigin({ url: source.url, headers: source.headers ?? {}, limits, connections, ...request });
  }

  async #spool(source: RegisteredSource, body: IncomingMessage, length: number): Promise<Spool | null> {
    const type = body.headers["content-type"] ?? "application/octet-stream";
    const spool = await Spool.begin(body, { length, type }, async () => {
      const { response } = await this.#ask(source, { method: "GET", requestHeaders: {} });
      if (response.statusCode === 200 && Number(response.headers["content-length"]) === length) return response;
      response.destroy();
      throw new MediaFault(response.statusCode === 200 ? "changed" : `http_${response.statusCode ?? 502}`);
    });
    source.spool = spool;
    return spool;
  }

  #serveSpool(
    source: RegisteredSource,
    spool: Spool,
    range: string | undefined,
    method: string,
    response: ServerResponse,
  ): Promise<void> {
    const answer = answerRange(spool.length, spool.type, range, method, (start, end) => spool.read(start, end));
    return this.#sendPart(source, answer, response);
  }

  /** Pieces of two different files would make one broken medium. */
  #keepLength(source: RegisteredSource, length: number | null): void {
    if (length === null) return;
    if (source.length !== null && source.length !== length) throw new MediaFault("changed");
    source.length = length;
  }

  /** Passes a body on at the reader's pace. A body that ends early breaks the connection, so that it is noticed. */
  #pump(source: RegisteredSource, body: Readable, response: ServerResponse, length: number | null): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    const { stallMs } = this.#options.limits;
    let passed = 0;
    const breakOff = (fault: MediaFault) => {
      if (!response.destroyed) source.fault = fault;
      response.destroy();
    };
    const stall = setTimeout(() => {
      if (response.writableNeedDrain) stall.refresh();
      else breakOff(new MediaFault("timeout"));
    }, stallMs);
    body.on("data", (piece: Buffer) => {
      passed += piece.length;
      stall.refresh();
    });
    body.once("end", () => {
      if (length !== null && passed < length) breakOff(new MediaFault("changed"));
      else response.end();
    });
    body.once("error", () => breakOff(new MediaFault("unreachable", "broken off")));
    response.once("close", () => {
      clearTimeout(stall);
      body.destroy();
      resolve();
    });
    body.pipe(response, { end: false });
    return promise;
  }
}

export function answerFault(response: ServerResponse, fault: MediaFault): void {
  if (response.headersSent) {
    response.destroy();
    return;
  }
  const refused = /^http_(\d+)$/.exec(fault.code);
  const status = refused ? Number(refused[1]) : fault.code === "timeout" ? 504 : 502;
  response.writeHead(status, { ...HARMLESS, "x-media-fault": fault.code, "content-length": "0" }).end();
}
