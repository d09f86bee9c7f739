import { classifiedBytes } from "../../../media/playback/classify.ts";
import { freeSpaceAt } from "../../../storage/free_space.ts";
import type { Want } from "./fetching.ts";
import type { Shelf } from "./piece_store.ts";
import type { SharedTorrent } from "./shared_torrent.ts";
import type { StreamCache } from "./stream_cache.ts";
import { piecesOf, type TorrentContents, type TorrentFile } from "./torrent_contents.ts";

export interface CacheLimits {
  /** Bytes, all of them. */
  readonly maxCache: number;
  readonly minFreeSpace: number;
  readonly lookAhead: number;
}

/** What a reader needs next, whatever else is wanted. */
const urgentBytes = 2 * 1024 * 1024;
/** The rest of the cache is for what was just played. */
const shareAhead = 0.8;
const lastRead = 1;

/** Reads the file that plays, fetches ahead of the position, and lets go of what lies far from it. */
export class PlayWindow {
  readonly shelf: Shelf;
  readonly #shared: SharedTorrent;
  readonly #contents: TorrentContents;
  readonly #file: TorrentFile;
  readonly #cache: StreamCache;
  readonly #limits: CacheLimits;
  readonly #readers = new Map<object, number>();
  readonly #endHurry: () => void;
  /** Bytes that the cache may take now. */
  #budget: number;
  /** Where playing goes on, as a byte of the file. */
  #position = 0;
  #asked = "";

  constructor(
    shared: SharedTorrent,
    {
      contents,
      file,
      cache,
      limits,
    }: { contents: TorrentContents; file: TorrentFile; cache: StreamCache; limits: CacheLimits },
    onFailure: (error: Error) => void,
  ) {
    this.#shared = shared;
    this.#contents = contents;
    this.#file = file;
    this.#cache = cache;
    this.#limits = limits;
    this.#budget = limits.maxCache;
    this.#endHurry = shared.fetching.hurry();
    const { from, to } = piecesOf(contents, file);
    this.shelf = {
      folder: cache.pieces,
      takes: (index) => index >= from && index <= to,
      onKept: () => this.trim(),
      fail: onFailure,
    };
  }

  get budget(): number {
    return this.#budget;
  }

  /** Fits the cache to the space that is left on the device. Answers how much there is. */
  async measureSpace(): Promise<number> {
    const free = await freeSpaceAt(this.#cache.folder);
    this.#budget = Math.min(this.#limits.maxCache, this.#cache.pieces.bytes + free - this.#limits.minFreeSpace);
    return free;
  }

  moveTo(position: number): void {
    this.#position = Math.max(0, Math.min(position, this.#file.length - 1));
    this.#fetch();
  }

  /** The share of these bytes of the file that is here. */
  heldShare(start: number, bytes: number): number {
    const { from, to } = this.#piecesAt(start, bytes);
    let held = 0;
    for (let index = from; index <= to; index++) if (this.#shared.store.has(index)) held++;
    return held / (to - from + 1);
  }

  /** The share of the look-ahead that is here, or of what the film still has. */
  heldAhead(): number {
    return this.heldShare(this.#position, this.#ahead);
  }

  async *read(start: number, end: number, signal: AbortSignal): AsyncGenerator<Uint8Array> {
    const { pieceLength } = this.#contents;
    const reader = {};
    try {
      for (let at = start; at < end; ) {
        const place = this.#file.offset + at;
        const index = Math.floor(place / pieceLength);
        this.#readers.set(reader, at);
        this.moveTo(at);
        await this.#shared.arrival(index, signal);
        const inPiece = place - index * pieceLength;
        const length = Math.min(pieceLength - inPiece, end - at, 1024 * 1024);
        let bytes: Uint8Array;
        try {
          bytes = await this.#shared.store.read(index, inPiece, length);
        } catch (error) {
          // It may have been let go since it came.
          if (this.#shared.store.has(index)) throw error;
          continue;
        }
        yield bytes;
        at += length;
      }
    } finally {
      this.#readers.delete(reader);
      this.#fetch();
    }
  }

  /** Lets go of the pieces that were used longest ago, never of those that are needed next. */
  trim(): void {
    const { pieces } = this.#cache;
    if (pieces.bytes <= this.#budget) return;
    const needed = this.#wants();
    for (const index of pieces.oldestFirst()) {
      if (pieces.bytes <= this.#budget) return;
      if (needed.some(({ from, to }) => index >= from && index <= to)) continue;
      pieces.remove(index).catch(() => {});
      if (!this.#shared.store.has(index)) this.#shared.forget(index);
    }
  }

  close(): void {
    this.#endHurry();
    this.#shared.fetching.want(this, []);
  }

  #fetch(): void {
    const wants = this.#wants();
    const asked = JSON.stringify(wants);
    if (asked === this.#asked) return;
    this.#asked = asked;
    this.#shared.fetching.want(this, wants);
  }

  /** In bytes. */
  get #ahead(): number {
    return Math.max(1, Math.min(this.#limits.lookAhead, this.#budget * shareAhead));
  }

  #wants(): Want[] {
    return [
      ...[...this.#readers.values()].map((at) => ({ ...this.#piecesAt(at, urgentBytes), priority: 3 })),
      { ...this.#piecesAt(this.#position, this.#ahead), priority: 2 },
      // Players read the beginning and the end before anything else.
      { ...this.#piecesAt(0, classifiedBytes), priority: 1 },
      { ...this.#piecesAt(this.#file.length - lastRead, lastRead), priority: 1 },
    ];
  }

  #piecesAt(start: number, bytes: number): { from: number; to: number } {
    return piecesOf(this.#contents, this.#file, start, Math.min(this.#file.length, start + bytes));
  }
}
