/*
 * Answers HTTP requests for registered media with bytes from a local file, from an origin on the
 * network, or from a spool on disk that is filled from such an origin. Readers come in by `serve`,
 * the converting process by `serveConverter`, which waits and asks again where `serve` passes a
 * failure on. Requests for one source share its `length`, `fault` and `spool`: the first length
 * learnt binds the later answers. Failures travel as `MediaFault` and become a status in
 * `answerFault`. That works only until headers are sent, so lengths are compared and spools begun
 * before; afterwards a failure can only break the connection.
 */
import { once } from "node:events";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { isHls } from "../../../src/shared/hls/hls_lines.ts";
import type { SourceDescription } from "../../../src/shared/media_service/index.ts";
import { dashType, hlsType } from "../../../src/shared/playlist_types.ts";
import { isRefusedStatus } from "../../../src/shared/refused_status.ts";
import { totalLength } from "../byte_reader.ts";
import { MediaFault } from "../media_fault.ts";
import type { RegisteredSource } from "../source_registry.ts";
import { answerRange, type FileAnswer, readFileRange } from "./file_body.ts";
import type { GuardedConnections } from "./guarded_connections.ts";
import { MissingParts } from "./missing_parts.ts";
import {
  askOrigin,
  type OriginAnswer,
  type OriginConnections,
  type OriginLimits,
  type OriginRequest,
} from "./origin_request.ts";
import { isPlaylist, nameForConverter, playlistForConverter } from "./playlist_parts.ts";
import { Spool } from "./spool.ts";
import { insist, type Patience, steadyBody } from "./steady_body.ts";

/**
 * What it finds is assigned to the source itself, so later requests go to the new place at once.
 * With null the refusal stands and is passed on.
 */
export type FindOther = (
  source: RegisteredSource,
  status: number,
  signal: AbortSignal,
) => Promise<Pick<SourceDescription, "url" | "headers"> | null>;

export type RelayOptions = {
  /**
   * Asked anew at each request for a file, with the source's `url` as the path. False ends in a
   * 403.
   */
  allowFile(path: string): boolean | Promise<boolean>;
  /**
   * Its `stallMs` also bounds the wait for the next piece of a body here.
   */
  limits: OriginLimits;
  connections: OriginConnections;
  /** For sources that a torrent's playlist names. */
  guardedConnections: GuardedConnections;
  /** Called with every status of an origin. */
  onStatus(source: RegisteredSource, status: number): void;
  /** Where else to ask when an origin refuses a source; null when there is no other place. */
  findOther?: FindOther | undefined;
  /** Whether readers may learn where a source really lies. */
  tellsAddresses: boolean;
};

/** Headers of the origin that describe the medium. Everything else, cookies above all, stays here. */
const passedOn = ["content-type", "content-length", "content-range", "accept-ranges", "last-modified", "etag", "date"];

/**
 * For what a playlist names: these are asked for again instead of being passed on. 503 is one of
 * them; 404 isn't, since `MissingParts` has to judge whether such a part may still come.
 */
const passingFailures = /^(401|403|410|429|5..)$/;
/**
 * A playlist is held in memory as a whole to be rewritten, so it needs a bound.
 */
const maxPlaylistBytes = 8 * 1024 * 1024;

/** Whatever the origin sends, it never runs as a page of the host. */
const harmless = {
  "cache-control": "no-store",
  "content-security-policy": "sandbox; default-src 'none'",
  "x-content-type-options": "nosniff",
};

/**
 * What differs from one request to the next; `#send` adds the address, headers and connections
 * from the source and the options.
 */
type OwnRequest = Pick<OriginRequest, "method" | "requestHeaders" | "signal" | "body">;

/** Answers requests for a registered source with what its origin answers. */
export class Relay {
  readonly #options: RelayOptions;
  /** Of playlists that are converted. */
  readonly #missing = new WeakMap<RegisteredSource, MissingParts>();

  constructor(options: RelayOptions) {
    this.#options = options;
  }

  /**
   * Doesn't reject when a source fails: the failure is kept in `source.fault` and answered here.
   * `serveConverter` also sends its requests this way when the source is on this machine.
   */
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
      // A reader who leaves makes the work fail too, but that is no fault of the source and
      // mustn't be recorded as one.
      if (response.destroyed) return;
      const fault = error instanceof MediaFault ? error : new MediaFault("unreachable");
      source.fault = fault;
      answerFault(response, fault);
    }
  }

  async #serveFile(source: RegisteredSource, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = source.url;
    if (!(await this.#options.allowFile(path))) throw new MediaFault("forbidden");
    const answer = await readFileRange(path, request.headers.range, request.method ?? "GET");
    try {
      this.#keepLength(source, answer.length);
    } catch (error) {
      // The file's body is already there and nobody will read it now.
      answer.body?.destroy();
      throw error;
    }
    source.fault = null;
    await this.#sendPart(source, answer, response);
  }

  async #sendPart(source: RegisteredSource, answer: FileAnswer, response: ServerResponse): Promise<void> {
    // A 416 carries nothing of the medium, so it doesn't get its type. Spreading `false` or
    // `undefined` below adds no header.
    const type = answer.status !== 416 && source.contentType;
    response.writeHead(answer.status, { ...harmless, ...answer.headers, ...(type && { "content-type": type }) });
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
    // A spool that could keep nothing returns false, and the origin is asked as if there were
    // none.
    if (source.spool !== null && (await this.#serveSpool(source, source.spool, range, method, response))) return;
    const gone = new AbortController();
    response.once("close", () => gone.abort());
    const requestHeaders: Record<string, string> = {};
    // Nothing else of the reader's headers reaches the origin. Cookies and the like come from the
    // source, in `#send`.
    for (const name of ["range", "if-range", "content-type"] as const) {
      const value = request.headers[name];
      if (typeof value === "string") requestHeaders[name] = value;
    }
    // A function, since it may be needed twice: `#ask` reads the address from the source at each
    // call, so the second goes to the place that `findOther` gave.
    const ask = () =>
      this.#ask(source, {
        method,
        requestHeaders,
        signal: gone.signal,
        ...(method === "POST" ? { body: request } : {}),
      });
    let { response: answer, finalAddress } = await ask();
    if (isRefusedStatus(answer.statusCode)) {
      const other = await this.#options.findOther?.(source, answer.statusCode!, gone.signal);
      if (other) {
        answer.destroy();
        Object.assign(source, other);
        ({ response: answer, finalAddress } = await ask());
      }
    }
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
    // An error status is noted as `http_403` or the like, yet the origin's answer is still passed
    // on below. A 416 only speaks of the range, so it counts as success.
    source.fault = status >= 400 && status !== 416 ? new MediaFault(`http_${status}`) : null;
    this.#options.onStatus(source, status);
    const spool = await this.#spoolFor(source, answer, range);
    if (spool !== null) {
      if (await this.#serveSpool(source, spool, range, method, response)) return;
      // The spool turned out to be of no use, and its beginning has destroyed the answer, so the
      // origin is asked again. This doesn't go round in circles: `source.spool` is set by now, and
      // `#spoolFor` begins no second one.
      return this.#serveNetwork(source, request, response, method);
    }
    response.writeHead(status, {
      ...harmless,
      ...(this.#options.tellsAddresses && { "x-final-address": finalAddress }),
      ...headersOf(answer),
      ...(source.contentType !== undefined && status < 300 && { "content-type": source.contentType }),
    });
    const length = answer.headers["content-length"];
    // The answer to a HEAD tells a length but brings no body; compared with it, the empty body
    // would seem broken off.
    await this.#pump(source, answer, response, method === "HEAD" || length === undefined ? null : Number(length));
  }

  /**
   * For the converting process: the source, or with `url` what its playlist names. That reader passes over what it can't
   * get, so once it plays it never hears of a failure. It waits, and the player shows what it has.
   */
  async serveConverter(
    source: RegisteredSource,
    url: string | null,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    // A spool counts only once it knows its length; until then this waits.
    const isHere = source.kind === "file" || (source.spool && (await source.spool.length) !== null);
    if (url === null && isHere) return this.serve(source, request, response);
    const gone = new AbortController();
    response.once("close", () => gone.abort());
    const { signal } = gone;
    const missing = this.#missingOf(source);
    // Without a range it starts at 0 with an open end, so the origin is asked for `bytes=0-`.
    // `bytes=500-` gives "500" and "".
    const [, from = "0", until = ""] = /^bytes=(\d+)-(\d*)/.exec(request.headers.range ?? "") ?? [];
    try {
      let foundAt = "";
      const ask = async (at: number) => {
        // The end stays while the start moves on: if `bytes=1000-1999` breaks off after 400 bytes,
        // the rest is asked for as `bytes=1400-1999`.
        const requestHeaders = { range: `bytes=${at}-${until}` };
        // A part gets the source's headers, cookies and kind of connections, but its own address.
        // It is a copy, so the source keeps its `url`, and not being pinned it is never given the
        // source's length by `#ask`.
        const origin = url === null ? source : { ...source, url, pinned: false };
        const { response: answer, finalAddress } = await this.#ask(origin, { method: "GET", requestHeaders, signal });
        foundAt = finalAddress;
        const status = answer.statusCode ?? 502;
        this.#options.onStatus(source, status);
        // What a live playlist has dropped won't come back
        const mayComeBack =
          url === null
            ? status >= 400 && status !== 416
            : passingFailures.test(String(status)) || missing.hearOf(url, status === 404);
        // Throwing lets `insist` and `steadyBody` ask again for as long as the source is playing.
        // Other failures, such as a 416, are returned and reach the converter with their status.
        if (mayComeBack) {
          answer.destroy();
          throw new MediaFault(`http_${status}`);
        }
        if (url === null) this.#keepLength(source, totalLength(answer.headers["content-range"]));
        return answer;
      };
      // `isPlaying` is read at each failure, not once. Before playback the first failure is passed
      // on, so that it is heard of.
      const patience = this.#patience(source, signal, () => source.isPlaying);
      const answer = await insist(() => ask(Number(from)), patience);
      const spool = url === null ? await this.#spoolFor(source, answer, request.headers.range) : null;
      // From the start again: with a usable spool the source now counts as being here. Without
      // one, `#spoolFor` returns null the next time and the origin's own answer is used.
      if (spool !== null) return await this.serveConverter(source, url, request, response);
      if (url !== null && (answer.statusCode ?? 502) < 300 && isPlaylist(await firstPiece(answer))) {
        // What it names starts from where it really is
        if (foundAt !== url) {
          // Relative names are resolved against the address that was asked for: `seg1.ts` in a
          // playlist that moved from `/a/` to `/b/` would be looked for under `/a/`.
          answer.destroy();
          response.writeHead(302, { location: nameForConverter(foundAt), "content-length": 0 }).end();
          return;
        }
        const playlist = await textOf(answer, maxPlaylistBytes);
        missing.learnPlaylist(url, playlist);
        const text = playlistForConverter(playlist);
        // Its reader goes by the name else, and many have none that says what they are
        const type = isHls(text) ? hlsType : dashType;
        // The origin's length no longer fits the rewritten text, and it has to be counted in
        // bytes, as a character may take several.
        response.writeHead(200, { "content-type": type, "content-length": Buffer.byteLength(text) }).end(text);
        return;
      }
      // Sent once, from the first answer. When `steadyBody` asks again, later answers only add
      // bytes to this one.
      response.writeHead(answer.statusCode ?? 502, headersOf(answer));
      const body = steadyBody(ask, Number(from), patience, answer);
      // With the headers gone, a failure can't become a status any more; the broken connection is
      // all that tells the converter.
      await pipeline(body, response).catch(() => response.destroy());
    } catch (error) {
      if (response.destroyed) return;
      source.fault = error instanceof MediaFault ? error : new MediaFault("unreachable");
      answerFault(response, source.fault);
    }
  }

  /**
   * One for each source across requests: what `learnPlaylist` was given at one request is there
   * for `hearOf` at a later one. It is stored before anything is awaited, so two requests can't
   * get different ones.
   */
  #missingOf(source: RegisteredSource): MissingParts {
    const missing = this.#missing.get(source) ?? new MissingParts();
    this.#missing.set(source, missing);
    return missing;
  }

  /**
   * A film whose origin sends pieces without telling how much there is in all can't be sought in, and some readers take it
   * for damaged. Where the length isn't to be found out, it comes as from an origin that sends no pieces.
   */
  async #ask(source: RegisteredSource, request: OwnRequest): Promise<OriginAnswer> {
    const answer = await this.#send(source, request);
    const { headers, statusCode } = answer.response;
    const piece = statusCode === 206 && source.pinned && /^(bytes \d+-\d+\/)\*$/.exec(headers["content-range"] ?? "");
    if (!piece) return answer;
    if (source.length === null) {
      // Without the range the origin should send everything with a 200, whose content length is
      // the missing total. `if-range` means nothing without a range, so it goes too.
      const { range, "if-range": _, ...requestHeaders } = request.requestHeaders;
      // Some allow one request at a time
      const whole = await this.#send(source, { ...request, requestHeaders }).catch(() => null);
      if (whole?.response.statusCode !== 200) {
        letGo(whole);
        return answer;
      }
      const length = whole.response.headers["content-length"];
      // Two answers are open and one is used. Without a length the whole one is passed on, and the
      // piece is let go; with it, the whole one has done its work.
      letGo(length === undefined ? answer : whole);
      if (length === undefined) return whole;
      // Kept, so that later pieces don't cost a second request.
      source.length = Number(length);
    }
    // Changed in the answer itself, so callers see `bytes 0-99/4000` as if the origin had said so.
    headers["content-range"] = `${piece[1]}${source.length}`;
    return answer;
  }

  #send(source: RegisteredSource, request: OwnRequest): Promise<OriginAnswer> {
    const { limits, connections: usual, guardedConnections } = this.#options;
    const { url, headers = {}, cookies, isGuarded } = source;
    const connections = isGuarded ? guardedConnections : usual;
    return askOrigin({ url, headers, cookies, limits, connections, ...request });
  }

  /**
   * How long to go on is the caller's choice: a spool does so until it is closed, the converter
   * while the source is playing. `onFault` with null clears the fault once an answer has come.
   */
  #patience(source: RegisteredSource, signal: AbortSignal, isEndless: () => boolean): Patience {
    const { stallMs } = this.#options.limits;
    const onFault = (fault: MediaFault | null) => {
      source.fault = fault;
    };
    return { isEndless, stallMs, signal, onFault };
  }

  /** Null when the origin sends pieces, or nothing that could be kept. */
  async #spoolFor(source: RegisteredSource, answer: IncomingMessage, range?: string): Promise<Spool | null> {
    const { "content-length": told, "content-type": type = "application/octet-stream" } = answer.headers;
    // A 200 to a request with a range shows that the origin doesn't send pieces. Without a range a
    // 200 says nothing about that.
    if (range === undefined || answer.statusCode !== 200 || !source.pinned || told === "0") return null;
    // With no length told, the spool must find it in the file, which it can only do for an MP4.
    if (source.spool !== null || (told === undefined && !isMp4(await firstPiece(answer)))) return null;
    const length = told === undefined ? null : Number(told);
    const spool = await Spool.begin({ length, type }, (start, signal) => {
      const ask = async () => {
        const { response } = await this.#ask(source, { method: "GET", requestHeaders: {}, signal });
        // Another length than at first means another file, and its bytes mustn't be joined to
        // those already kept. Two answers without a length count as equal.
        if (response.statusCode === 200 && response.headers["content-length"] === told) return response;
        response.destroy();
        throw new MediaFault(response.statusCode === 200 ? "changed" : `http_${response.statusCode ?? 502}`);
      };
      const patience = this.#patience(source, signal, () => true);
      // `ask` takes no place, as this origin starts from the beginning anyway. `hasEnd` makes
      // `steadyBody` count a repeated answer from 0 and drop what it has: after 1000 kept bytes,
      // the first 1000 of the next answer.
      return steadyBody(ask, start, { ...patience, hasEnd: true });
    });
    if (spool === null) return null;
    answer.destroy();
    // While this one was being set up, another request may have stored its own. The first stays,
    // and the later one is closed, so that the film isn't fetched twice.
    source.spool ??= spool;
    if (source.spool !== spool) void spool.close();
    return source.spool;
  }

  /** False when it turned out that nothing can be kept of the source. */
  async #serveSpool(
    source: RegisteredSource,
    spool: Spool,
    range: string | undefined,
    method: string,
    response: ServerResponse,
  ): Promise<boolean> {
    const length = await spool.length;
    if (length === null) return false;
    // Bytes that haven't come yet are no error: `read` waits for them.
    const answer = answerRange(length, spool.type, range, method, (start, end) => spool.read(start, end));
    await this.#sendPart(source, answer, response);
    return true;
  }

  /** Pieces of two different files would make one broken medium. */
  #keepLength(source: RegisteredSource, length: number | null): void {
    // An unknown total neither sets a length nor contradicts one.
    if (length === null) return;
    if (source.length !== null && source.length !== length) throw new MediaFault("changed");
    source.length = length;
  }

  /** Passes a body on at the reader's pace. A body that ends early breaks the connection, so that it is noticed. */
  #pump(source: RegisteredSource, body: Readable, response: ServerResponse, length: number | null): Promise<void> {
    // Resolves when the response closes, and never rejects. Failures in here go to `source.fault`
    // by way of `breakOff`, not to the `catch` in `serve`.
    const { promise, resolve } = Promise.withResolvers<void>();
    const { stallMs } = this.#options.limits;
    let passed = 0;
    const breakOff = (fault: MediaFault) => {
      // Has to come before `destroy`, after which the response would look like one whose reader
      // had left.
      if (!response.destroyed) source.fault = fault;
      response.destroy();
    };
    const stall = setTimeout(() => {
      // When the response waits to be drained, it is the reader who is slow, perhaps paused, and
      // not the origin. Then the time starts anew.
      if (response.writableNeedDrain) stall.refresh();
      else breakOff(new MediaFault("timeout"));
    }, stallMs);
    body.on("data", (piece: Buffer) => {
      passed += piece.length;
      stall.refresh();
    });
    body.once("end", () => {
      // 3000 bytes of an announced 4000 mustn't look like a proper end.
      if (length !== null && passed < length) breakOff(new MediaFault("changed"));
      else response.end();
    });
    body.once("error", () => breakOff(new MediaFault("unreachable", "broken off")));
    // The one place for cleaning up, since each way out ends in a close. If the reader leaves
    // early, destroying the body also frees the origin.
    response.once("close", () => {
      clearTimeout(stall);
      body.destroy();
      resolve();
    });
    // `pipe` keeps to the reader's pace, but would end the response by itself; the handler above
    // must first compare the lengths.
    body.pipe(response, { end: false });
    return promise;
  }
}

function letGo(answer: OriginAnswer | null): void {
  // An `error` event that nobody listens to would be thrown, and destroying an unfinished answer
  // can cause one.
  answer?.response.on("error", () => {}).destroy();
}

function headersOf({ headers }: IncomingMessage): Record<string, string> {
  const told = passedOn.map((name) => [name, headers[name]]).filter(([, value]) => typeof value === "string");
  return Object.fromEntries(told);
}

function isMp4(start: Buffer): boolean {
  // An MP4 begins with the four bytes of a box's size, followed by its type. A start that is too
  // short gives a shorter text and so false.
  return start.toString("latin1", 4, 8) === "ftyp";
}

/** Stays in the body. */
async function firstPiece(body: IncomingMessage): Promise<Buffer> {
  // An empty body may only end, so that is waited for too. An error meanwhile makes `once` reject.
  await Promise.race([once(body, "readable"), once(body, "end")]);
  const piece: Buffer = body.read() ?? Buffer.alloc(0);
  if (piece.length > 0) body.unshift(piece);
  return piece;
}

async function textOf(body: IncomingMessage, maxBytes: number): Promise<string> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of body as AsyncIterable<Buffer>) {
    size += piece.length;
    // Checked as it comes, so no more than one piece beyond the limit is ever held. Throwing out
    // of the loop also destroys the body.
    if (size > maxBytes) throw new MediaFault("not_media", "the playlist is too long");
    pieces.push(piece);
  }
  // Decoded only when joined, because a character may be split between two pieces.
  return Buffer.concat(pieces).toString("utf8");
}

/**
 * Codes that aren't listed, such as `changed` or `unreachable`, become a 502.
 */
const statuses: Readonly<Record<string, number>> = { forbidden: 403, gone: 404, timeout: 504 };

/**
 * The status is coarse, so the exact code goes along in `x-media-fault`. A refusal by the origin
 * keeps its number: `http_410` is answered with 410. Once headers are out, breaking the connection
 * is the only sign left.
 */
export function answerFault(response: ServerResponse, fault: MediaFault): void {
  if (response.headersSent) {
    response.destroy();
    return;
  }
  const refused = /^http_(\d+)$/.exec(fault.code);
  const status = refused ? Number(refused[1]) : (statuses[fault.code] ?? 502);
  response.writeHead(status, { ...harmless, "x-media-fault": fault.code, "content-length": "0" }).end();
}
