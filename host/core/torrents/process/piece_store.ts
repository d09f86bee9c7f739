import { createHash } from "node:crypto";
import type { Answer, ChunkStore } from "./library.ts";
import type { PieceFolder } from "./piece_folder.ts";
import { filesIn, lengthOfPiece, partOfPiece, type TorrentContents } from "./torrent_contents.ts";
import type { WholeCopy } from "./whole_copy.ts";

/** A folder that takes the pieces of some files which no whole copy has. */
export interface Shelf {
  readonly folder: PieceFolder;
  takes(index: number): boolean;
  /** Called after each piece that it took. */
  onKept?(): void;
  /** It can't be written to. */
  fail(error: Error): void;
}

export interface KeptCopy {
  readonly copy: WholeCopy;
  readonly listeners: Set<(error: Error) => void>;
  fail(error: Error): void;
}

/** All pieces of one torrent, wherever they lie: stream, whole copies and background jobs write and read through it. */
export class PieceStore implements ChunkStore {
  readonly shelves = new Set<Shelf>();
  readonly copies = new Set<KeptCopy>();
  /** A piece that nobody could keep is not there, whatever the library believes. */
  onLost: (index: number) => void = () => {};
  #contents: TorrentContents | null = null;
  #unwrittenBytes = 0;

  /** What came and isn't on the disk yet. */
  get unwrittenBytes(): number {
    return this.#unwrittenBytes;
  }

  /** Null until the metadata are here. */
  get contents(): TorrentContents | null {
    return this.#contents;
  }

  set contents(contents: TorrentContents) {
    this.#contents = contents;
  }

  has(index: number): boolean {
    return this.#shelfWith(index) !== undefined || this.isInCopies(index);
  }

  /** Whether whole copies have every byte of a piece, or are going to when it comes. */
  isInCopies(index: number, when: "now" | "later" = "now"): boolean {
    const copies = this.copiesWith(index).filter(({ copy }) => when === "later" || copy.has(index));
    // Two folders may each have one of the same file
    const files = new Map(copies.map(({ copy }) => [copy.file, copy.partOf(index).length]));
    const covered = files.values().reduce((sum, length) => sum + length, 0);
    return covered > 0 && covered + this.#paddingIn(index) >= lengthOfPiece(this.#contents!, index);
  }

  async read(index: number, offset: number, length: number): Promise<Uint8Array> {
    const shelf = this.#shelfWith(index);
    if (shelf) return shelf.folder.read(index, offset, length);
    if (!this.#contents || !this.isInCopies(index)) throw new Error("This piece is not here.");
    return this.#assemble(index, offset, length, ({ copy }) => copy.has(index));
  }

  /** A piece as the copies' files had it before, when it is right. */
  async readFound(index: number): Promise<Uint8Array | null> {
    if (!this.isInCopies(index, "later")) return null;
    const kept = this.copiesWith(index);
    const isMissing = kept.some(({ copy }) => copy.partOf(index).inFile >= copy.foundBytes);
    if (isMissing) return null;
    const length = lengthOfPiece(this.#contents!, index);
    const bytes = await this.#assemble(index, 0, length, () => true).catch(() => null);
    return bytes && this.isRight(index, bytes) ? bytes : null;
  }

  copiesWith(index: number): KeptCopy[] {
    return [...this.copies].filter(({ copy }) => index >= copy.pieces.from && index <= copy.pieces.to);
  }

  async write(index: number, bytes: Uint8Array): Promise<void> {
    const writes: Promise<void>[] = [];
    const keep = (target: Shelf | KeptCopy, write: Promise<void>) => {
      writes.push(write.catch((error: Error) => target.fail(error)));
    };
    for (const kept of this.copiesWith(index)) keep(kept, kept.copy.write(index, bytes));
    if (!this.isInCopies(index, "later")) {
      for (const shelf of this.shelves) {
        if (shelf.takes(index))
          keep(
            shelf,
            shelf.folder.write(index, bytes).then(() => shelf.onKept?.()),
          );
      }
    }
    await Promise.all(writes);
  }

  isRight(index: number, bytes: Uint8Array): boolean {
    return createHash("sha1").update(bytes).digest("hex") === this.#contents!.hashes[index];
  }

  get(index: number, options: unknown, done?: Answer): void {
    const answer = (typeof options === "function" ? options : done) as NonNullable<typeof done>;
    const { offset = 0, length } = (typeof options === "object" && options ? options : {}) as Record<string, number>;
    const whole = this.#contents ? lengthOfPiece(this.#contents, index) : 0;
    this.read(index, offset, length ?? whole - offset).then(
      (bytes) => answer(null, bytes),
      (error) => answer(error),
    );
  }

  put(index: number, bytes: Uint8Array, done: (error: Error | null) => void): void {
    // An error here would end the torrent for all who use it.
    this.#unwrittenBytes += bytes.length;
    this.write(index, bytes).then(() => {
      this.#unwrittenBytes -= bytes.length;
      done(null);
      if (!this.has(index)) this.onLost(index);
    });
  }

  /** The files are closed by whoever opened them. */
  close(done: (error: Error | null) => void): void {
    done(null);
  }

  destroy(done: (error: Error | null) => void): void {
    done(null);
  }

  async #assemble(index: number, offset: number, length: number, isUsed: (kept: KeptCopy) => boolean) {
    // Padding is in no file
    const bytes = Buffer.alloc(length);
    for (const { copy } of this.copiesWith(index).filter(isUsed)) {
      const part = copy.partOf(index);
      const from = Math.max(offset, part.inPiece);
      const to = Math.min(offset + length, part.inPiece + part.length);
      if (from < to) await copy.read(bytes, from - offset, to - from, part.inFile + from - part.inPiece);
    }
    return bytes;
  }

  #paddingIn(index: number): number {
    const contents = this.#contents!;
    const start = index * contents.pieceLength;
    return filesIn(contents, start, start + contents.pieceLength)
      .filter(({ isPadding }) => isPadding)
      .reduce((sum, file) => sum + partOfPiece(contents, file, index).length, 0);
  }

  #shelfWith(index: number): Shelf | undefined {
    for (const shelf of this.shelves) if (shelf.folder.has(index)) return shelf;
    return undefined;
  }
}
