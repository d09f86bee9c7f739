import { closeSync, openSync, readFileSync, rmSync, statSync, writeSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import { totalLength } from "../../media/byte_reader.ts";
import { MediaFault } from "../../media/media_fault.ts";
import { askOrigin, type OriginConnections } from "../../media/relay/origin_request.ts";
import type { DownloadTurns } from "../../web/download_turns.ts";
import type { Piece } from "./pieces.ts";

const limits = { responseMs: 20_000, stallMs: 30_000 };
/** What comes more slowly than this in the time of a stall would take days. */
const leastBytes = 1024;
/** No server explains itself at greater length. */
const longestExcuse = 64 * 1024;

export interface Origin {
  readonly headers: Readonly<Record<string, string>>;
  readonly connections: OriginConnections;
}

/** Where a piece is kept while it comes. */
export interface PieceFile {
  readonly path: string;
  /** The version that its bytes belong to; null when none are there, or none that can be continued. */
  readonly version: string | null;
  /** Pictures and sound are never text from end to end. */
  readonly mayBeText: boolean;
  /** Without them nothing makes it wait in the middle. */
  readonly turns?: DownloadTurns;
  setVersion(version: string): void;
  /** `count` is negative when bytes were thrown away. */
  onBytes(count: number): void;
}

/** It may go better at the next attempt. */
export class PassingTrouble extends Error {
  readonly fault: DownloadFault;
  /** The server has too much to do. */
  readonly isOverload: boolean;
  readonly waitMs: number;

  constructor(fault: DownloadFault, { isOverload = false, waitMs = 0 } = {}) {
    super(fault.message);
    this.fault = fault;
    this.isOverload = isOverload;
    this.waitMs = waitMs;
  }
}

/** Others need the line; the piece goes on from there when they don't any more. */
export class GaveWay extends Error {}

/** Makes the file whole, or gets as far as the server lets it: the next attempt goes on from there. */
export async function fetchPiece(piece: Piece, file: PieceFile, origin: Origin): Promise<void> {
  const start = piece.start ?? 0;
  const had = sizeOf(file.path);
  const kept = file.version === null ? 0 : had;
  if (kept > 0 && kept === piece.length) return;
  const isPart = piece.start !== null || piece.length !== null || kept > 0;
  const end = piece.length === null ? "" : start + piece.length - 1;
  const response = await ask(piece.url, isPart ? `bytes=${start + kept}-${end}` : null, origin);
  try {
    const status = response.statusCode ?? 0;
    const total = totalLength(response.headers["content-range"]);
    // Everything had come, only nobody had noted it
    if (status === 416 && kept > 0 && start + kept === total) return;
    if (kept === 0 || status !== 416) checkStatus(response);
    const version = versionOf(response, total);
    if (kept > 0 && (status === 416 || version !== file.version)) {
      // Nothing is given up for a page that came in its place
      await measureFile(piece.url, file.mayBeText, origin);
      rmSync(file.path);
      file.onBytes(-had);
      throw new PassingTrouble(new DownloadFault("incomplete", "the file on the server has changed"));
    }
    const begin = status === 206 ? beginOf(response) : 0;
    const keep = status === 206 ? kept : 0;
    if (!(begin <= start + keep)) throw new DownloadFault("missing", "the server sent another part");
    file.onBytes(keep - had);
    if (version !== null) file.setVersion(version);
    const hasRanges = status === 206 || response.headers["accept-ranges"] === "bytes";
    const stopYielding = hasRanges && version !== null ? giveWay(response, file.turns) : () => {};
    await write(response, file, { keep, skip: start + keep - begin, length: piece.length }).finally(stopYielding);
    if (piece.length === null && !file.mayBeText && isTextFile(file.path)) {
      file.onBytes(-sizeOf(file.path));
      rmSync(file.path);
      throw new PassingTrouble(new DownloadFault("not_media", "a text came in place of a part"));
    }
  } finally {
    if (!response.readableEnded) response.destroy();
  }
}

/** Ends the transfer as soon as downloads have to wait: what is only not read would go on filling the line for long. */
function giveWay(response: IncomingMessage, turns: DownloadTurns | undefined): () => void {
  const look = () => turns?.waitsFor && response.destroy(new GaveWay());
  const stop = turns?.onChange(look) ?? (() => {});
  look();
  return stop;
}

export interface Measured {
  /** Null: the server doesn't tell. */
  readonly length: number | null;
  readonly version: string | null;
  readonly hasRanges: boolean;
}

/** Asks for a single byte. Fails when something else came in the file's place. */
export async function measureFile(url: string, mayBeText: boolean, origin: Origin): Promise<Measured> {
  const response = await ask(url, "bytes=0-0", origin);
  const start = await startOf(response);
  const total = totalLength(response.headers["content-range"]);
  if (response.statusCode !== 416) {
    checkStatus(response);
    // Of a page, a single byte may be all that came
    const isExcuse = response.statusCode === 206 ? start.toString() === "<" : isText(start);
    if (isWebPage(start) || (isExcuse && !mayBeText)) {
      throw new PassingTrouble(new DownloadFault("not_media", "a text came in place of a file"));
    }
  }
  if (response.statusCode === 206)
    return { length: total, version: versionOf(response, total), hasRanges: total !== null };
  const length = response.statusCode === 200 ? lengthOf(response) : null;
  return { length, version: versionOf(response, null), hasRanges: false };
}

/** What comes first of the body; the rest is given up. */
async function startOf(response: IncomingMessage): Promise<Buffer> {
  const stall = setTimeout(() => response.destroy(new Error("nothing came for a while")), limits.stallMs);
  // Nobody minds how it ends
  response.on("error", () => {});
  try {
    for await (const chunk of response as AsyncIterable<Buffer>) return chunk;
    return Buffer.alloc(0);
  } catch (error) {
    throw new PassingTrouble(new DownloadFault("incomplete", String(error)));
  } finally {
    clearTimeout(stall);
  }
}

async function ask(url: string, range: string | null, { headers, connections }: Origin): Promise<IncomingMessage> {
  const requestHeaders: Record<string, string> = range === null ? {} : { range };
  try {
    return (await askOrigin({ url, method: "GET", headers, requestHeaders, limits, connections })).response;
  } catch (error) {
    if (!(error instanceof MediaFault) || error.code === "certificate") throw error;
    throw new PassingTrouble(new DownloadFault("unreachable", error.message));
  }
}

function checkStatus({ statusCode = 0, headers }: IncomingMessage): void {
  if (statusCode >= 200 && statusCode <= 299) return;
  const detail = `the server answered ${statusCode}`;
  if (statusCode === 408 || statusCode === 425 || statusCode === 429 || statusCode >= 500) {
    const waitMs = Math.min(60, Number(headers["retry-after"]) || 0) * 1000;
    const isOverload = statusCode === 429 || statusCode === 503;
    throw new PassingTrouble(new DownloadFault("refused", detail), { isOverload, waitMs });
  }
  throw new DownloadFault(
    statusCode === 404 || statusCode === 410 || statusCode === 416 ? "missing" : "refused",
    detail,
  );
}

/** The body without its first `skip` bytes comes after the `keep` bytes that are there, up to `length` in all. */
async function write(
  response: IncomingMessage,
  file: PieceFile,
  { keep, skip, length }: { keep: number; skip: number; length: number | null },
): Promise<void> {
  const promised = lengthOf(response);
  const descriptor = openSync(file.path, keep > 0 ? "r+" : "w");
  const stall = setTimeout(() => {
    if (file.turns?.waitsFor) stall.refresh();
    else response.destroy(new Error("nothing came for a while"));
  }, limits.stallMs);
  let came = 0;
  let timelyAt = leastBytes;
  let at = keep;
  try {
    for await (const chunk of response as AsyncIterable<Buffer>) {
      if (came + chunk.length >= timelyAt) {
        stall.refresh();
        timelyAt = came + chunk.length + leastBytes;
      }
      if (came === 0 && keep === 0 && isWebPage(chunk)) {
        throw new PassingTrouble(new DownloadFault("not_media", "a web page came in place of a part"));
      }
      const from = Math.max(0, skip - came);
      came += chunk.length;
      const part = chunk.subarray(from, length === null ? undefined : from + length - at);
      writeWhole(descriptor, part, at);
      at += part.length;
      file.onBytes(part.length);
      // What was read to its end leaves the connection to the next piece
      if (at === length && came !== promised) return;
      if (file.turns?.waitsFor) {
        // It can't go on from here over another connection
        await file.turns.free();
        stall.refresh();
      }
    }
  } catch (error) {
    if (error instanceof PassingTrouble || error instanceof GaveWay || isOfTheDisk(error)) throw error;
    throw new PassingTrouble(new DownloadFault("incomplete", String(error)));
  } finally {
    clearTimeout(stall);
    closeSync(descriptor);
  }
  if (promised !== null && came < promised) throw new PassingTrouble(new DownloadFault("incomplete"));
  if (length !== null && at < length) throw new DownloadFault("missing", "a file is shorter than its manifest says");
  if (at === 0) throw new PassingTrouble(new DownloadFault("missing", "a part is empty"));
}

/** Servers that want a login or have lost a file often say so in a page that looks like success. */
function isWebPage(start: Uint8Array): boolean {
  return /^\uFEFF?\s*<(!doctype html|html|head|body)\b/i.test(Buffer.from(start.subarray(0, 200)).toString());
}

/** Such as "Forbidden" or an error in JSON, sent as if all were well. */
function isTextFile(path: string): boolean {
  return sizeOf(path) <= longestExcuse && isText(readFileSync(path));
}

function isText(bytes: Buffer): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what text hasn't
  return !/[\u0000-\u0008\u000e-\u001f]/.test(bytes.toString("latin1"));
}

function isOfTheDisk(error: unknown): boolean {
  return /^E(NOSPC|DQUOT|FBIG|IO|ROFS|ACCES|PERM|NOENT|MFILE|NFILE)$/.test((error as NodeJS.ErrnoException).code ?? "");
}

/** Null when nothing tells one version from another. */
function versionOf({ statusCode, headers }: IncomingMessage, total: number | null): string | null {
  const length = statusCode === 206 || statusCode === 416 ? total : Number(headers["content-length"] ?? Number.NaN);
  const name = headers.etag ?? headers["last-modified"];
  return name === undefined && !length ? null : `${name ?? ""} ${length || ""}`;
}

function lengthOf({ headers }: IncomingMessage): number | null {
  const length = headers["content-length"];
  return length === undefined ? null : Number(length);
}

function beginOf({ headers }: IncomingMessage): number {
  return Number(/^bytes (\d+)-/.exec(headers["content-range"] ?? "")?.[1] ?? Number.NaN);
}

/** The system may take only a part at a time. */
export function writeWhole(descriptor: number, bytes: Uint8Array, at: number): void {
  for (let written = 0; written < bytes.length; )
    written += writeSync(descriptor, bytes, written, bytes.length - written, at + written);
}

export function sizeOf(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0;
}
