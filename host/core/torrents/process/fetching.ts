import type { LibraryTorrent } from "./library.ts";

/** Pieces that somebody needs. Higher priorities come first, and the pieces of one in their order. */
export interface Want {
  readonly from: number;
  readonly to: number;
  readonly priority: number;
}

const blockBytes = 16 * 1024;
/** A far seek waits for what was asked for before, so that must not be much. */
const shortQueueSeconds = 1 / 3;
const smallestQueue = 16;
/** 16 MB on their way. The library searches the whole queue for each block that comes. */
const longestQueue = 1024;
/** Peers can be faster than the disk. */
const mostUnwrittenBytes = 32 * 1024 * 1024;
const queueCheckMs = 250;

/** What each peer said that it takes at once, by its greeting. */
const ownLimits = new WeakMap<object, number | undefined>();

/** Which pieces are asked for, and how many at a time, for all who use one torrent. */
export class Fetching {
  readonly #torrent: LibraryTorrent;
  readonly #store: { readonly unwrittenBytes: number };
  readonly #wants = new Map<object, readonly Want[]>();
  readonly #timer: NodeJS.Timeout;
  #hurried = 0;

  constructor(torrent: LibraryTorrent, store: { readonly unwrittenBytes: number }) {
    this.#torrent = torrent;
    this.#store = store;
    this.#timer = setInterval(() => this.#fitQueues(), queueCheckMs);
  }

  /** Replaces what the owner wanted before. */
  want(owner: object, wants: readonly Want[]): void {
    if (wants.length > 0) this.#wants.set(owner, wants);
    else if (!this.#wants.delete(owner)) return;
    this.#apply();
  }

  /** For a piece that was there and is gone. */
  refresh(index: number): void {
    if ([...this.#wants.values()].flat().some(({ from, to }) => index >= from && index <= to)) this.#apply();
  }

  /** Keeps the queues of requests short until the answered function is called. */
  hurry(): () => void {
    this.#hurried++;
    let isOver = false;
    return () => {
      if (!isOver) this.#hurried--;
      isOver = true;
    };
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  #apply(): void {
    const torrent = this.#torrent;
    if (torrent.destroyed || !torrent.ready) return;
    torrent._selections.clear();
    const wants = [...this.#wants.values()].flat().sort((a, b) => b.priority - a.priority);
    // Selections of this kind are never merged with others.
    for (const want of wants) torrent._selections.insert({ ...want, offset: 0, isStreamSelection: true });
    torrent._updateSelections();
  }

  /** The library asks for what a peer sends in a second, or for as much as the peer says that it takes. */
  #fitQueues(): void {
    if (this.#torrent.destroyed) return;
    const isBehind = this.#store.unwrittenBytes > mostUnwrittenBytes;
    for (const wire of this.#torrent.wires) {
      const handshake = wire.peerExtendedHandshake;
      if (!handshake) continue;
      if (!ownLimits.has(handshake)) ownLimits.set(handshake, handshake.reqq);
      const own = Math.min(ownLimits.get(handshake) || longestQueue, longestQueue);
      const short = Math.max(smallestQueue, Math.ceil((wire.downloadSpeed() * shortQueueSeconds) / blockBytes));
      // One request always stays open: its answer makes the library ask for more.
      if (isBehind) handshake.reqq = 1;
      else handshake.reqq = this.#hurried > 0 ? Math.min(own, short) : own;
    }
  }
}
