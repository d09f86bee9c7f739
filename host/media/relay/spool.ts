import { type FileHandle, mkdtemp, open, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { freeSpaceAt } from "../../storage/free_space.ts";
import { MediaFault } from "../media_fault.ts";
import { Mp4Length } from "../mp4/mp4_length.ts";

/** What stays free on the disk. */
const minFreeBytes = 1024 ** 3;
/** Others write to the disk too, and not every film tells its length. */
const bytesBetweenLooks = 64 * 1024 ** 2;
/** Answers in a row that bring nothing new. */
const mostFruitless = 5;
const pieceBytes = 256 * 1024;

/** Without a length it has to be an MP4, which tells it itself. */
type Content = { length: number | null; type: string };
/** All from a byte on. */
type BodyFrom = (start: number, signal: AbortSignal) => AsyncIterable<Buffer>;

/**
 * Keeps on disk what an origin only sends from beginning to end, while it is being played: so any piece of it can be
 * read as soon as it has come.
 */
export class Spool {
  readonly type: string;
  readonly #length = Promise.withResolvers<number | null>();
  readonly #folder: string;
  readonly #file: FileHandle;
  readonly #closed = new AbortController();
  #written = 0;
  #hasEnded = false;
  #news = Promise.withResolvers<void>();

  private constructor(folder: string, file: FileHandle, { length, type }: Content) {
    this.#folder = folder;
    this.#file = file;
    this.type = type;
    if (length !== null) this.#length.resolve(length);
  }

  /** Null when it isn't to be found out, or the disk has no room for so much: then this is closed. */
  get length(): Promise<number | null> {
    return this.#length.promise;
  }

  /** Null when the disk is too full for it. */
  static async begin(content: Content, bodyFrom: BodyFrom): Promise<Spool | null> {
    if (!(await hasRoomFor(content.length ?? 0))) return null;
    const folder = await mkdtemp(join(tmpdir(), "lumora-film-"));
    const spool = new Spool(folder, await open(join(folder, "film"), "w+"), content);
    // Where the system lets a file go on without its name, nothing stays behind whatever happens to the host
    await spool.#removeFolder();
    void spool.#fill(content.length, bodyFrom);
    return spool;
  }

  /** `end` is the last byte. */
  read(start: number, end: number): Readable {
    return Readable.from(this.#pieces(start, end), { objectMode: false });
  }

  async close(): Promise<void> {
    if (this.#closed.signal.aborted) return;
    this.#closed.abort();
    this.#length.resolve(null);
    this.#tell();
    await this.#file.close();
    await this.#removeFolder();
  }

  async *#pieces(start: number, end: number): AsyncGenerator<Buffer> {
    for (let at = start; at <= end; ) {
      while (at >= this.#written) {
        if (this.#closed.signal.aborted) throw new MediaFault("released");
        if (this.#hasEnded) throw new MediaFault("changed");
        await this.#news.promise;
      }
      const length = Math.min(pieceBytes, this.#written - at, end + 1 - at);
      const { buffer } = await this.#file.read(Buffer.allocUnsafe(length), 0, length, at);
      yield buffer;
      at += length;
    }
  }

  async #fill(told: number | null, bodyFrom: BodyFrom): Promise<void> {
    const { signal } = this.#closed;
    const boxes = new Mp4Length();
    let length = told;
    let seenAt = 0;
    try {
      // An answer that tells no length looks whole when it breaks off; and some files do end too early
      for (let fruitless = 0; fruitless < mostFruitless && !(length !== null && this.#written >= length); ) {
        const before = this.#written;
        for await (const piece of bodyFrom(before, signal)) {
          if (signal.aborted) return;
          await this.#file.write(piece, 0, piece.length, this.#written);
          this.#written += piece.length;
          if (length === null) {
            const found = boxes.add(piece);
            if (found === null || (found && !(await hasRoomFor(found - this.#written)))) return await this.close();
            if (found) this.#length.resolve((length = found));
          }
          if (this.#written - seenAt >= bytesBetweenLooks) {
            if (!(await hasRoomFor(bytesBetweenLooks))) return await this.close();
            seenAt = this.#written;
          }
          this.#tell();
          if (length !== null && this.#written >= length) break;
        }
        fruitless = this.#written > before ? 0 : fruitless + 1;
      }
      this.#length.resolve(this.#written);
      this.#hasEnded = true;
      this.#tell();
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

async function hasRoomFor(bytes: number): Promise<boolean> {
  return (await freeSpaceAt(tmpdir())) >= bytes + minFreeBytes;
}
