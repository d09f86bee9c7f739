import { type FileHandle, mkdtemp, open, rm, statfs } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { MediaFault } from "../media_fault.ts";

/** What stays free on the disk. */
const MIN_FREE_BYTES = 1024 ** 3;
const PIECE_BYTES = 256 * 1024;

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
  readonly #closed = new AbortController();
  #written = 0;
  #news = Promise.withResolvers<void>();

  private constructor(folder: string, file: FileHandle, { length, type }: Content) {
    this.#folder = folder;
    this.#file = file;
    this.length = length;
    this.type = type;
  }

  /** Null when the disk is too full for it. */
  static async begin(content: Content, bodyFor: (signal: AbortSignal) => AsyncIterable<Buffer>): Promise<Spool | null> {
    const { bavail, bsize } = await statfs(tmpdir());
    if (bavail * bsize < content.length + MIN_FREE_BYTES) return null;
    const folder = await mkdtemp(join(tmpdir(), "lumora-film-"));
    const spool = new Spool(folder, await open(join(folder, "film"), "w+"), content);
    // Where the system lets a file go on without its name, nothing stays behind whatever happens to the host
    await spool.#removeFolder();
    void spool.#fill(bodyFor(spool.#closed.signal));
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

  async *#pieces(start: number, end: number): AsyncGenerator<Buffer> {
    for (let at = start; at <= end; ) {
      while (at >= this.#written) {
        if (this.#closed.signal.aborted) throw new MediaFault("released");
        await this.#news.promise;
      }
      const length = Math.min(PIECE_BYTES, this.#written - at, end + 1 - at);
      const { buffer } = await this.#file.read(Buffer.allocUnsafe(length), 0, length, at);
      yield buffer;
      at += length;
    }
  }

  async #fill(body: AsyncIterable<Buffer>): Promise<void> {
    try {
      for await (const piece of body) {
        if (this.#closed.signal.aborted) return;
        await this.#file.write(piece, 0, piece.length, this.#written);
        this.#written += piece.length;
        this.#tell();
      }
    } catch {
      // A full disk or a closed file: who reads on finds out by waiting
      await this.close();
    }
  }

  #tell(): void {
    this.#news.resolve();
    this.#news = Promise.withResolvers();
  }

  #removeFolder(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true }).catch(() => {});
  }
}
