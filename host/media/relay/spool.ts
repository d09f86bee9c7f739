import { once } from "node:events";
import { type FileHandle, mkdtemp, open, rm, statfs } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { MediaFault } from "../media_fault.ts";

/** What stays free on the disk. */
const MIN_FREE_BYTES = 1024 ** 3;
const PIECE_BYTES = 256 * 1024;
const ATTEMPTS = 5;
const RETRY_MS = 1000;

type Content = { length: number; type: string };

/**
 * Keeps on disk what an origin only sends from beginning to end, while it is being played: so any piece of it can be
 * read as soon as it has come.
 */
export class Spool {
  readonly length: number;
  readonly type: string;
  readonly #folder: string;
  readonly #file: FileHandle;
  /** Asks the origin for the whole again. */
  readonly #ask: () => Promise<Readable>;
  readonly #closed = new AbortController();
  #written = 0;
  #isFilling = false;
  #fault: unknown = null;
  #news = Promise.withResolvers<void>();

  private constructor(folder: string, file: FileHandle, { length, type }: Content, ask: () => Promise<Readable>) {
    this.#folder = folder;
    this.#file = file;
    this.length = length;
    this.type = type;
    this.#ask = ask;
  }

  /** Null when the disk is too full for it. */
  static async begin(body: Readable, content: Content, ask: () => Promise<Readable>): Promise<Spool | null> {
    const { bavail, bsize } = await statfs(tmpdir());
    if (bavail * bsize < content.length + MIN_FREE_BYTES) return null;
    const folder = await mkdtemp(join(tmpdir(), "lumora-film-"));
    const spool = new Spool(folder, await open(join(folder, "film"), "w+"), content, ask);
    // Where the system lets a file go on without its name, nothing stays behind whatever happens to the host
    await spool.#removeFolder();
    void spool.#fill(body);
    return spool;
  }

  /** `end` is the last byte. */
  read(start: number, end: number): Readable {
    return Readable.from(this.#pieces(start, end), { objectMode: false });
  }

  async close(): Promise<void> {
    if (this.#closed.signal.aborted) return;
    this.#closed.abort();
    this.#tell();
    await this.#file.close();
    await this.#removeFolder();
  }

  #removeFolder(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true }).catch(() => {});
  }

  async *#pieces(start: number, end: number): AsyncGenerator<Buffer> {
    // After a failure somebody wants it again
    if (this.#fault !== null && start >= this.#written) void this.#fill(null);
    for (let at = start; at <= end; ) {
      while (at >= this.#written) {
        if (this.#closed.signal.aborted) throw new MediaFault("released");
        if (this.#fault !== null) throw this.#fault;
        await this.#news.promise;
      }
      const length = Math.min(PIECE_BYTES, this.#written - at, end + 1 - at);
      const { buffer } = await this.#file.read(Buffer.allocUnsafe(length), 0, length, at);
      yield buffer;
      at += length;
    }
  }

  async #fill(first: Readable | null): Promise<void> {
    if (this.#isFilling) return;
    this.#isFilling = true;
    this.#fault = null;
    let body = first;
    for (let attempt = 1; this.#written < this.length && !this.#closed.signal.aborted; attempt++) {
      const before = this.#written;
      try {
        body ??= await this.#ask();
        await this.#store(body);
      } catch (error) {
        if (this.#written > before) attempt = 1;
        else if (attempt >= ATTEMPTS) {
          this.#fault = error;
          break;
        }
        await wait(RETRY_MS);
      }
      body = null;
    }
    this.#isFilling = false;
    this.#tell();
  }

  async #store(body: Readable): Promise<void> {
    const { signal } = this.#closed;
    const stop = () => body.destroy();
    signal.addEventListener("abort", stop);
    let at = 0;
    try {
      for await (const piece of body as AsyncIterable<Buffer>) {
        const known = Math.max(0, this.#written - at);
        at += piece.length;
        if (known >= piece.length) continue;
        const { bytesWritten } = await this.#file.write(piece, known, piece.length - known, this.#written);
        this.#written += bytesWritten;
        this.#tell();
      }
    } finally {
      signal.removeEventListener("abort", stop);
      body.destroy();
      if (!body.closed) await once(body, "close").catch(() => {});
    }
  }

  #tell(): void {
    this.#news.resolve();
    this.#news = Promise.withResolvers();
  }
}
