import { constants } from "node:fs";
import { lstat, mkdir, open } from "node:fs/promises";
import { dirname } from "node:path";
import { checkBelow, pathOfOutsideName } from "../../../channels/allowed_paths.ts";
import { incompleteName } from "../../../channels/folders/media_names.ts";
import { moveFile } from "../../../storage/move_file.ts";
import { PieceNotes } from "./piece_notes.ts";
import { RarelyOpenFile, VanishedFile } from "./rarely_open_file.ts";
import { partOfPiece, piecesOf, type TorrentContents, type TorrentFile } from "./torrent_contents.ts";

/** One file of a torrent on its way to being whole. Until then its name says so. */
export class WholeCopy {
  readonly file: TorrentFile;
  readonly pieces: { readonly from: number; readonly to: number };
  readonly #contents: TorrentContents;
  readonly #opened: RarelyOpenFile;
  readonly #finalPath: string;
  readonly #notes: PieceNotes;
  readonly #held: Set<number>;
  readonly #writes = new Map<number, Promise<void>>();
  /** How much of the file was there before and has to be checked. */
  readonly foundBytes: number;
  #finishing: Promise<string> | null = null;

  private constructor(
    contents: TorrentContents,
    file: TorrentFile,
    state: {
      opened: RarelyOpenFile;
      notes: PieceNotes;
      known: readonly number[] | null;
      size: number;
      finalPath: string;
    },
  ) {
    this.#contents = contents;
    this.file = file;
    this.pieces = piecesOf(contents, file);
    this.#opened = state.opened;
    this.#finalPath = state.finalPath;
    this.#notes = state.notes;
    const known = state.known?.every((index) => this.#fits(index, state.size)) ? state.known : null;
    this.#held = new Set(known);
    this.foundBytes = known ? 0 : state.size;
  }

  static async open(contents: TorrentContents, file: TorrentFile, folder: string): Promise<WholeCopy> {
    const flags = constants.O_RDWR | (constants.O_NOFOLLOW ?? 0);
    const finalPath = pathOfOutsideName(folder, file.path);
    await checkBelow(folder, finalPath);
    await mkdir(dirname(finalPath), { recursive: true });
    const path = incompleteName(finalPath);
    // What was finished before is checked again, and repaired under the name of an unfinished file.
    const finished = await open(finalPath, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0)).catch(() => null);
    const foundSize = (await finished?.stat())?.size;
    await finished?.close();
    if (foundSize === file.length && foundSize > 0) await moveFile(finalPath, path);
    await (await open(path, flags | constants.O_CREAT, 0o644)).close();
    const opened = new RarelyOpenFile(path, flags);
    const { size } = await lstat(path);
    const { notes, known } = await PieceNotes.open({ path, hashes: contents.hashes });
    return new WholeCopy(contents, file, { opened, notes, known, size, finalPath });
  }

  get path(): string {
    return this.#opened.path;
  }

  get isWhole(): boolean {
    return this.file.length === 0 || this.#held.size === this.pieces.to - this.pieces.from + 1;
  }

  get heldBytes(): number {
    let bytes = 0;
    for (const index of this.#held) bytes += this.partOf(index).length;
    return bytes;
  }

  has(index: number): boolean {
    return this.#held.has(index);
  }

  #fits(index: number, size: number): boolean {
    const { from, to } = this.pieces;
    if (!Number.isInteger(index) || index < from || index > to) return false;
    const { inFile, length } = this.partOf(index);
    return inFile + length <= size;
  }

  partOf(index: number) {
    return partOfPiece(this.#contents, this.file, index);
  }

  /** Whoever brings a piece that is being written waits for that: nothing is written once the file is finished. */
  async write(index: number, piece: Uint8Array): Promise<void> {
    if (this.has(index)) return;
    const writing = this.#writes.get(index) ?? this.#write(index, piece).finally(() => this.#writes.delete(index));
    this.#writes.set(index, writing);
    await writing;
  }

  async #write(index: number, piece: Uint8Array): Promise<void> {
    const { inPiece, inFile, length } = this.partOf(index);
    await this.#opened.use(async (handle) => {
      let written = 0;
      while (written < length) {
        const { bytesWritten } = await handle.write(piece, inPiece + written, length - written, inFile + written);
        written += bytesWritten;
      }
    });
    await this.add(index);
  }

  /** For what was written, or found and checked. */
  async add(index: number): Promise<void> {
    await this.#notes.add(index);
    this.#held.add(index);
  }

  /** All that was there before has been added. */
  endCheck(): Promise<void> {
    return this.#notes.endCheck();
  }

  /** `offset` counts from the beginning of the file. */
  async read(bytes: Uint8Array, at: number, length: number, offset: number): Promise<void> {
    const { bytesRead } = await this.#opened.use((handle) => handle.read(bytes, at, length, offset));
    if (bytesRead !== length) throw new Error("A kept file is shorter than it was.");
  }

  /** Fails when somebody deleted the file or its folder. */
  async checkPresence(): Promise<void> {
    if (await lstat(this.path).catch(() => null)) return;
    // Somebody may have given it another name
    if ((await this.#opened.use((handle) => handle.stat())).nlink === 0) throw new VanishedFile();
  }

  async flush(): Promise<void> {
    await this.#opened.use(async (handle) => {
      await handle.truncate(this.file.length);
      await handle.datasync();
    });
  }

  /** Gives the whole file its own name, once. */
  finish(): Promise<string> {
    this.#finishing ??= (async () => {
      await this.checkPresence();
      await this.flush();
      // Open, so that nobody looks for it under its old name
      await this.#opened.use(async () => {
        if (this.path !== this.#finalPath) await moveFile(this.path, this.#finalPath);
        this.#opened.path = this.#finalPath;
      });
      await this.#notes.delete();
      return this.#finalPath;
    })();
    return this.#finishing;
  }

  async close(): Promise<void> {
    await Promise.all([this.#notes.close(), this.#opened.close()]);
  }
}
