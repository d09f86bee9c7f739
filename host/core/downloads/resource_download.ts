/*
 * Fetches one resource to its path in pieces that can outlive the process. `prepare()` has to come
 * first: it plans the pieces, then takes over what an earlier attempt left on disk if the
 * fingerprint still matches. `run()` lets several workers draw piece numbers from one iterator;
 * each piece grows in a part file, is renamed when whole and is then appended, in order, to one
 * joined file, whose content gets the final name at the end. Requests go through `#again`, which
 * decides on retries, pauses and how many workers remain.
 */
import { closeSync, openSync, readFileSync, readSync, rmSync, truncateSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { DownloadFault, type DownloadFaultCode } from "../../../src/shared/downloads/download_faults.ts";
import type { MediaDownloadResource } from "../../../src/shared/downloads/download_task.ts";
import type { DownloadWait } from "../../../src/shared/downloads/download_wait.ts";
import type { LineWatch } from "../../../src/shared/line_watch.ts";
import { ParallelLimit } from "../../../src/shared/parallel_limit.ts";
import { joinSubtitles } from "../../../src/shared/subtitles/join_subtitles.ts";
import { moveFile } from "../../storage/move_file.ts";
import { replaceFile } from "../../storage/replace_file.ts";
import type { DownloadTurns } from "../../web/download_turns.ts";
import {
  fetchPiece,
  GaveWay,
  measureFile,
  type Origin,
  PassingTrouble,
  type PieceFile,
  sizeOf,
  writeWhole,
} from "./fetch_piece.ts";
import { changedCoding, fingerprintOf, type Piece, piecesOf, splitPiece } from "./pieces.ts";
import { ResumeLog } from "./resume_log.ts";

const connections = 8;
const mostAttempts = 6;
/** For a server that has sent something before: it may only be started anew. */
const longestTrouble = 10 * 60_000;
/** Servers that send pages in place of films, or refuse them, rarely think better of it. */
const mostFor: Partial<Record<DownloadFaultCode, number>> = { not_media: 3, refused: 5 };
/**
 * Caps the doubling pause: 250 ms after the first failure, 500 after the second, 8000 from the
 * sixth on. A longer `waitMs` of the trouble itself still wins.
 */
const longestWaitMs = 8000;
/** An attempt that brings less than this is a failed one. */
const worthwhileBytes = 64 * 1024;

export interface ResourceDownloadOptions {
  readonly origin: Origin;
  readonly mayReuse: boolean;
  readonly line: LineWatch;
  readonly turns: DownloadTurns;
  onRetry(fault: DownloadFault): void;
  /** Null: it goes on. */
  onWait(reason: DownloadWait | null): void;
}

/** Fetches the pieces of one file side by side and joins them in their order. */
export class ResourceDownload {
  readonly resource: MediaDownloadResource;
  readonly #options: ResourceDownloadOptions;
  readonly #log: ResumeLog;
  #pieces: readonly Piece[] = [];
  /** Null: not known before the end. */
  #knownLength: number | null = null;
  #bytes = 0;
  #isWhole = false;
  /** Pieces that are there whole, joined or not. */
  readonly #fetched = new Set<number>();
  /** Those of them that tell how large the others are, and their bytes. */
  #counted = 0;
  #countedBytes = 0;
  /**
   * Every join is chained to the one before, as two at once would write to the same place in the
   * joined file. After a failed join the chain stays rejected, so no later one runs.
   */
  #joining: Promise<void> = Promise.resolve();
  /**
   * Halved on overload and never raised again; trouble during `prepare()` already lowers it for
   * `run()`.
   */
  #workers = connections;

  constructor(resource: MediaDownloadResource, options: ResourceDownloadOptions) {
    this.resource = resource;
    this.#options = options;
    this.#log = new ResumeLog(`${resource.path}.resume.json`);
  }

  get isWhole(): boolean {
    return this.#isWhole;
  }

  get bytes(): number {
    return this.#bytes;
  }

  /** As good as can be told by now; 0 when nothing is known. */
  get expectedBytes(): number {
    if (this.#isWhole) return this.#bytes;
    if (this.#knownLength !== null) return this.#knownLength;
    const { estimatedBytes } = this.resource;
    // Before `prepare()` this is 0 / 0, NaN, which fails the comparison below and leaves the
    // estimate. With 10 of 100 pieces counted and 20 MB in them, the share is 0.1 and the guess
    // 200 MB.
    const share = this.#counted / this.#pieces.length;
    // A few pieces say little about the others, but more than nothing
    const guess = share > (estimatedBytes > 0 ? 0.05 : 0) ? this.#countedBytes / share : estimatedBytes;
    return guess > 0 ? Math.max(this.#bytes, Math.round(guess)) : 0;
  }

  /** Finds out what is there and what has to come. */
  async prepare(): Promise<void> {
    const { resource } = this;
    const { mayReuse, origin } = this.#options;
    const { beginnings, ...all } = piecesOf(resource);
    let { pieces } = all;
    const there = sizeOf(resource.path);
    if (pieces.length === 0) {
      if (there === 0) throw new DownloadFault("bad_plan", "a file without sources is not there");
      return this.#setWhole(there);
    }
    // `run()` gives the file this name only after the last join, so bytes found under it count as
    // the whole.
    if (mayReuse && there > 0) return this.#setWhole(there);
    if (beginnings.length > 1) await this.#compareBeginnings(beginnings);

    let version = "";
    if (pieces.length === 1) {
      const [piece] = pieces as [Piece];
      const measured = await this.#again(piece.url, () => measureFile(piece.url, this.#mayBeText, origin));
      const length = piece.length ?? (measured.length === null ? null : measured.length - (piece.start ?? 0));
      this.#knownLength = length;
      if (measured.hasRanges && length !== null && length > 0) {
        pieces = splitPiece({ ...piece, length });
        // Goes into the fingerprint, so that pieces of an older version are not continued with
        // bytes of a newer one.
        version = measured.version ?? "";
      }
    } else if (pieces.every(({ length }) => length !== null)) {
      this.#knownLength = pieces.reduce((sum, { length }) => sum + length!, 0);
    }
    // Has to be set before `#continueFrom`, where `#setFetched` looks the pieces up.
    this.#pieces = pieces;
    const about = `${resource.role} ${resource.estimatedBytes} ${version}`;
    await this.#continueFrom(fingerprintOf(pieces, about), mayReuse);
  }

  /** Ends when the file has its name. */
  async run(): Promise<void> {
    if (this.#isWhole) return;
    const waiting = this.#pieces.keys();
    const failed = new AbortController();
    const work = async (worker: number) => {
      // After a cut from 8 to 4, workers 4 to 7 leave once their piece is done. A lower number
      // never sends worker 0 away, as it doesn't fall below 1, so somebody takes what is left.
      while (worker < this.#workers && !failed.signal.aborted) {
        const { value: piece, done } = waiting.next();
        if (done) return;
        if (!this.#fetched.has(piece)) await this.#fetch(piece, failed.signal);
        // Also queued for pieces that were there already: an earlier process may have ended before
        // joining them.
        this.#joining = this.#joining.then(() => this.#joinWhatFollows());
        await this.#joining;
      }
    };
    const all = Array.from({ length: connections }, (_, worker) =>
      work(worker).catch((error) => {
        // Requests under way aren't cut off; the other workers see the signal before they take a
        // new piece or try again.
        failed.abort();
        throw error;
      }),
    );
    await Promise.all(all);
    const { path, role } = this.resource;
    const text = role === "subtitle" && this.#pieces.length > 1 ? joinSubtitles(this.#joinedTexts()) : null;
    if (text === null) await moveFile(this.#joinedPath, path);
    else {
      await replaceFile(path, text, false);
      rmSync(this.#joinedPath);
    }
    // The log goes last. Were it removed before the move, a process that ended in between would
    // leave a joined file without a record, and `#continueFrom` would delete it and fetch
    // everything anew.
    this.#log.remove();
    this.#setWhole(sizeOf(path));
  }

  #joinedTexts(): string[] {
    const bytes = readFileSync(this.#joinedPath);
    return this.#log.joined.map((end, piece) => bytes.toString("utf8", this.#log.joined[piece - 1] ?? 0, end));
  }

  /** The file proved to be no good: the next attempt fetches it anew. */
  discard(): void {
    rmSync(this.resource.path, { force: true });
    this.#log.remove();
  }

  get #mayBeText(): boolean {
    return !/^(video|audio)$/.test(this.resource.role);
  }

  get #joinedPath(): string {
    return `${this.resource.path}.tmp`;
  }

  /**
   * For piece 3 of `a.mp4`: `a.mp4.3.part.tmp` while it arrives, `a.mp4.3.tmp` once whole.
   * `#continueFrom` reads number and state back from these names.
   */
  #pathOf(piece: number, isWhole: boolean): string {
    return `${this.resource.path}.${piece}.${isWhole ? "" : "part."}tmp`;
  }

  #setWhole(bytes: number): void {
    this.#isWhole = true;
    this.#bytes = bytes;
  }

  async #continueFrom(fingerprint: string, mayReuse: boolean): Promise<void> {
    const { path } = this.resource;
    const name = basename(path);
    const own = (await readdir(dirname(path))).filter((file) => file.startsWith(`${name}.`) && file.endsWith(".tmp"));
    const log = this.#log;
    const length = log.joined.at(-1) ?? 0;
    // A joined file shorter than the log says has lost bytes whose pieces are deleted, so nothing
    // can be built on it.
    const isUsable = mayReuse && log.fingerprint === fingerprint && sizeOf(this.#joinedPath) >= length;
    if (!isUsable) {
      for (const file of own) rmSync(join(dirname(path), file));
      rmSync(path, { force: true });
      log.begin(fingerprint);
      return;
    }
    // Bytes past the last logged end come from a join that was never recorded; its piece is joined
    // again or fetched anew.
    if (sizeOf(this.#joinedPath) > length) truncateSync(this.#joinedPath, length);
    this.#bytes = length;
    for (const [piece, end] of log.joined.entries()) this.#setFetched(piece, end - (log.joined[piece - 1] ?? 0));
    for (const file of own) {
      const found = /^\.(\d+)\.(part\.)?tmp$/.exec(file.slice(name.length));
      if (!found) continue;
      const piece = Number(found[1]);
      // Joined and logged, but the process ended before the piece was deleted.
      if (piece < log.joined.length) rmSync(join(dirname(path), file));
      else {
        const size = sizeOf(join(dirname(path), file));
        this.#bytes += size;
        if (found[2]) continue;
        this.#setFetched(piece, size);
      }
    }
  }

  #setFetched(piece: number, bytes: number): void {
    this.#fetched.add(piece);
    // Its size says nothing about the others and would distort the average in `expectedBytes`.
    if (this.#pieces[piece]!.isBeginning) return;
    this.#counted++;
    this.#countedBytes += bytes;
  }

  /** Fails when one differs. */
  async #compareBeginnings(beginnings: readonly Piece[]): Promise<void> {
    const limit = new ParallelLimit(connections);
    const contents = beginnings.map((piece, place) =>
      limit.run(async () => {
        const path = `${this.resource.path}.beginning.${place}.tmp`;
        const file = { path, version: null, mayBeText: true, setVersion() {}, onBytes() {} };
        await this.#again(piece.url, () => fetchPiece(piece, file, this.#options.origin));
        // Strings, because a `Set` tells buffers apart by identity, not by their bytes.
        const content = readFileSync(path, "base64");
        rmSync(path);
        return content;
      }),
    );
    if (new Set(await Promise.all(contents)).size > 1) throw changedCoding();
  }

  async #fetch(piece: number, failed: AbortSignal): Promise<void> {
    const log = this.#log;
    const path = this.#pathOf(piece, false);
    const file = {
      path,
      mayBeText: this.#mayBeText,
      // A getter, so that each attempt sees the version an earlier one stored.
      get version() {
        return log.validators.get(piece) ?? null;
      },
      turns: this.#options.turns,
      setVersion: (version: string) => log.setValidator(piece, version),
      onBytes: (count: number) => {
        this.#bytes += count;
      },
    };
    const source = this.#pieces[piece]!;
    await this.#again(
      source.url,
      () => this.#fetchInTurn(source, file),
      () => sizeOf(path),
      failed,
    ).catch((error) => {
      // What can't be continued only takes room, all there is when a stream has no end
      if (file.version === null) rmSync(path, { force: true });
      throw error;
    });
    if (failed.aborted) return;
    await moveFile(path, this.#pathOf(piece, true));
    this.#setFetched(piece, sizeOf(this.#pathOf(piece, true)));
  }

  /**
   * A `GaveWay` is no failure: the piece waits for its next turn, and `#again` counts nothing.
   */
  async #fetchInTurn(piece: Piece, file: PieceFile): Promise<void> {
    for (;;) {
      await this.#options.turns.free();
      try {
        return await fetchPiece(piece, file, this.#options.origin);
      } catch (error) {
        if (!(error instanceof GaveWay)) throw error;
      }
    }
  }

  /** Tries until it works, or nothing gets better any more. */
  async #again<T>(url: string, attempt: () => Promise<T>, progress = () => 0, given?: AbortSignal): Promise<T> {
    let before = progress();
    let since = performance.now();
    for (let failures = 1; ; failures++) {
      try {
        return await attempt();
      } catch (error) {
        const trouble = this.#troubleOf(error);
        if (!trouble) throw error;
        if (trouble.isOverload) this.#workers = Math.max(1, Math.floor(this.#workers / 2));
        // Measured from the failure before, so a connection that breaks often but brings 64 KiB
        // each time may go on without end.
        const hasProgress = progress() >= before + worthwhileBytes;
        before = progress();
        // The first failure is often all
        const hasWaited = failures > 1 && !given?.aborted && (await this.#outlastOutage(url));
        if (hasProgress || hasWaited) {
          // 1 and not 0, as the failure at hand counts; the next one is the second.
          failures = 1;
          since = performance.now();
        }
        // Servers don't hold a connection for ever while a film comes first
        since = Math.max(since, this.#options.turns.freeSince);
        const isPatient = this.#isSound(error) && performance.now() - since < longestTrouble;
        // A `refused` ends at the fifth failure, a code without an entry at the sixth. While
        // patience lasts, neither limit holds.
        const isHopeless = !isPatient && failures >= (mostFor[trouble.fault.code] ?? mostAttempts);
        if (isHopeless || given?.aborted) throw trouble.fault;
        this.#options.onRetry(trouble.fault);
        await wait(Math.max(trouble.waitMs, Math.min(longestWaitMs, 125 * 2 ** failures)));
      }
    }
  }

  /** False: the line is there. */
  async #outlastOutage(url: string): Promise<boolean> {
    const { line, onWait } = this.#options;
    if (!(await line.isGone(url))) return false;
    onWait("connection");
    await line.back();
    onWait(null);
    return true;
  }

  /** Whether the trouble is of a server that has sent something before. */
  #isSound(error: unknown): boolean {
    const hasSent = this.#bytes > 0 || this.#log.validators.size > 0;
    return hasSent && error instanceof PassingTrouble && /^(unreachable|incomplete|refused)$/.test(error.fault.code);
  }

  /** Null when there is no use in trying again. */
  #troubleOf(error: unknown): PassingTrouble | null {
    if (error instanceof PassingTrouble) return error;
    // The server may only mind how many pieces are wanted at once
    const isRefusal = error instanceof DownloadFault && error.code === "refused";
    // During `prepare()` there are no pieces yet, so a plain refusal ends it at once, as it does
    // for a file in one piece.
    return isRefusal && this.#pieces.length > 1 ? new PassingTrouble(error, { isOverload: true }) : null;
  }

  /** Moves the pieces to the end of the file whose turn it is. */
  async #joinWhatFollows(): Promise<void> {
    // Stops at the first gap: with 0, 1 and 3 fetched, 0 and 1 are joined and 3 waits for 2.
    for (let next = this.#log.joined.length; this.#fetched.has(next); next++) {
      const path = this.#pathOf(next, true);
      const length = this.#log.joined.at(-1) ?? 0;
      const added = sizeOf(path);
      if (length === 0) await moveFile(path, this.#joinedPath);
      else append(path, this.#joinedPath, length);
      // Logged after the bytes are written and before the piece is deleted. In another order the
      // log could promise bytes that aren't there, or a piece could vanish without being recorded.
      this.#log.addJoined(length + added);
      rmSync(path, { force: true });
    }
  }
}

/**
 * Shared by all downloads of the process: `append` never yields between reading and writing, so no
 * other call can overwrite it.
 */
const buffer = Buffer.allocUnsafe(1024 * 1024);

function append(from: string, to: string, end: number): void {
  const source = openSync(from, "r");
  const target = openSync(to, "r+");
  try {
    for (let at = end; ; ) {
      const count = readSync(source, buffer);
      if (count === 0) return;
      writeWhole(target, buffer.subarray(0, count), at);
      at += count;
    }
  } finally {
    closeSync(source);
    closeSync(target);
  }
}
