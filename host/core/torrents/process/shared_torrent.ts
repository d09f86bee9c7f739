import { pathOfOutsideName } from "../../../channels/allowed_paths.ts";
import { Fetching } from "./fetching.ts";
import type { LibraryTorrent, ParsedTorrent, Wire } from "./library.ts";
import { type KeptCopy, PieceStore, type Shelf } from "./piece_store.ts";
import { parseTorrentBytes } from "./torrent_bytes.ts";
import { lengthOfPiece, readContents, type TorrentContents, type TorrentFile } from "./torrent_contents.ts";
import { WholeCopy } from "./whole_copy.ts";

export interface PeerCounts {
  readonly connectedSeeders: bigint;
  readonly connectedLeechers: bigint;
  readonly knownPeers: bigint;
  readonly downloadSpeed: bigint;
}

export const noPeers: PeerCounts = {
  connectedSeeders: 0n,
  connectedLeechers: 0n,
  knownPeers: 0n,
  downloadSpeed: 0n,
};

/** One torrent for all who use it at the same time: one store, one set of peers, and what each of them wants. */
export class SharedTorrent {
  readonly store = new PieceStore();
  readonly #torrent: LibraryTorrent;
  readonly #contents = Promise.withResolvers<TorrentContents>();
  readonly #arrivals = new Map<number, Set<() => void>>();
  readonly #copies = new Map<string, Promise<KeptCopy>>();
  readonly #failed = new AbortController();
  readonly fetching: Fetching;

  /** `add` gives the torrent to the library, with this store. */
  constructor(add: (store: PieceStore) => LibraryTorrent) {
    const torrent = add(this.store);
    this.#torrent = torrent;
    this.fetching = new Fetching(torrent, this.store);
    this.#contents.promise.catch(() => {});
    const fail = (error: unknown) => {
      const reason = error instanceof Error ? error : new Error("The torrent is damaged.");
      this.#contents.reject(reason);
      this.#failed.abort(reason);
      this.fetching.stop();
    };
    // The library would build on what it can't check, and an exception in there would end the process.
    const useMetadata = torrent._onMetadata;
    torrent._onMetadata = async (metadata) => {
      try {
        const parsed = await readMetadata(metadata);
        const contents = readContents(parsed);
        this.store.contents = contents;
        torrent.once("ready", () => this.#contents.resolve(contents));
        await useMetadata.call(torrent, parsed);
      } catch (error) {
        fail(error);
        if (!torrent.destroyed) torrent.destroy({}, () => {});
      }
    };
    torrent.on("error", fail);
    torrent.on("close", () => fail(new Error("The torrent was closed.")));
    torrent.on("verified", (index: number) => {
      const waiting = this.#arrivals.get(index);
      this.#arrivals.delete(index);
      for (const arrived of waiting ?? []) arrived();
    });
    this.store.onLost = (index) => this.forget(index);
  }

  /** Known when the metadata are here. */
  get contents(): Promise<TorrentContents> {
    return this.#contents.promise;
  }

  /** Aborted with the reason when the torrent has failed. */
  get failed(): AbortSignal {
    return this.#failed.signal;
  }

  get peers(): PeerCounts {
    const { wires, destroyed, downloadSpeed } = this.#torrent;
    if (destroyed) return noPeers;
    const seeders = wires.filter((wire) => wire.isSeeder).length;
    return {
      connectedSeeders: BigInt(seeders),
      connectedLeechers: BigInt(wires.length - seeders),
      knownPeers: BigInt(Math.max(wires.length, this.#torrent._peersLength)),
      downloadSpeed: BigInt(Math.round(downloadSpeed)),
    };
  }

  /** Takes from a second source of the same torrent what the first one lacked: trackers, peers and metadata. */
  offer(parsed: ParsedTorrent): void {
    const torrent = this.#torrent;
    if (torrent.destroyed) return;
    const { announce } = torrent;
    if (!announce) return void torrent.once("infoHash", () => setImmediate(() => this.offer(parsed)));
    const added = parsed.announce.filter((address) => !announce.includes(address));
    if (added.length > 0 && !torrent.private) this.#askTrackers([...announce, ...added]);
    for (const address of parsed.peerAddresses ?? []) torrent.addPeer(address);
    for (const url of parsed.urlList.filter((url) => !torrent.urlList.includes(url))) {
      torrent.urlList.push(url);
      if (torrent.metadata) torrent.addWebSeed(url);
    }
    if (parsed.info && !torrent.metadata) void torrent._onMetadata(parsed);
  }

  /** The library asks only those that it knew at the start. */
  #askTrackers(addresses: string[]): void {
    this.#torrent.announce = addresses;
    const { discovery } = this.#torrent;
    if (!discovery) return;
    const before = discovery.tracker;
    discovery._announce = addresses;
    discovery.tracker = discovery._createTracker();
    before.destroy();
  }

  /** Ends when the piece can be read. */
  async arrival(index: number, signal: AbortSignal): Promise<void> {
    const either = AbortSignal.any([signal, this.failed]);
    while (!this.store.has(index)) {
      either.throwIfAborted();
      const { promise, resolve, reject } = Promise.withResolvers<void>();
      const waiting = this.#arrivals.get(index) ?? new Set();
      this.#arrivals.set(index, waiting.add(resolve));
      const stop = () => reject(either.reason);
      either.addEventListener("abort", stop, { once: true });
      await promise.finally(() => {
        either.removeEventListener("abort", stop);
        waiting.delete(resolve);
      });
    }
  }

  /** Ends when a copy has the piece, which may have come while the copy was being opened. */
  async arrivalIn(copy: WholeCopy, index: number, signal: AbortSignal): Promise<void> {
    while (!copy.has(index)) {
      signal.throwIfAborted();
      await this.arrival(index, signal);
      if (!copy.has(index)) await this.#putInto(copy, index);
    }
  }

  /** The piece isn't kept any more. */
  forget(index: number): void {
    if (this.#torrent.destroyed) return;
    this.#torrent._markUnverified(index);
    for (const wire of this.#torrent.wires) wire.lt_donthave?.donthave(index);
    if (this.#torrent.done) {
      this.#torrent._checkDone();
      // Peers send nothing more to one that had everything; the next greeting tells them better.
      for (const wire of [...this.#torrent.wires]) wire.destroy();
    }
    this.fetching.refresh(index);
  }

  /** Takes in the pieces that an earlier run left on a shelf. */
  async addShelf(shelf: Shelf): Promise<void> {
    const contents = await this.contents;
    const found = await shelf.folder.open();
    this.store.shelves.add(shelf);
    for (const index of found) {
      const bytes = index < contents.hashes.length ? await shelf.folder.readFound(index) : null;
      if (this.failed.aborted) return;
      if (bytes && this.store.isRight(index, bytes)) {
        shelf.folder.add(index, bytes.length);
        this.#found(index);
      } else if (!shelf.folder.has(index)) await shelf.folder.remove(index);
    }
    this.#torrent._checkDone();
  }

  removeShelf(shelf: Shelf): void {
    const indexes = shelf.folder.oldestFirst();
    this.store.shelves.delete(shelf);
    for (const index of indexes) if (!this.store.has(index)) this.forget(index);
  }

  /**
   * Files that are to be whole, with all that is already here of them. Two who want the same file in the same place
   * share the copy, and it stays open for the stream when both have ended.
   */
  async openCopies(
    files: readonly TorrentFile[],
    folder: string,
    onFailure: (file: TorrentFile, error: Error) => void,
  ): Promise<WholeCopy[]> {
    const contents = await this.contents;
    const copies: WholeCopy[] = [];
    for (const file of files) {
      const kept = await this.#sharedCopy(contents, file, folder);
      kept.listeners.add((error) => onFailure(file, error));
      copies.push(kept.copy);
    }
    for (const copy of copies) await this.#fill(copy);
    this.failed.throwIfAborted();
    this.#torrent._checkDone();
    return copies;
  }

  /** Ends the connections to an address. */
  drop(address: string): void {
    if (this.#torrent.destroyed) return;
    for (const wire of [...this.#torrent.wires]) if (addressOf(wire) === address) wire.destroy();
  }

  /** Doesn't wait until the trackers know. */
  async close(): Promise<void> {
    if (!this.#torrent.destroyed) this.#torrent.destroy({}, () => {});
    await Promise.all([...this.store.copies].map(({ copy }) => copy.close()));
  }

  #sharedCopy(contents: TorrentContents, file: TorrentFile, folder: string): Promise<KeptCopy> {
    const path = pathOfOutsideName(folder, file.path);
    const before = this.#copies.get(path);
    const opening = (async () => {
      const known = await before?.catch(() => null);
      if (known && this.store.copies.has(known)) {
        try {
          await known.copy.checkPresence();
          return known;
        } catch (error) {
          known.fail(error as Error);
        }
      }
      const copy = await WholeCopy.open(contents, file, folder);
      const listeners = new Set<(error: Error) => void>();
      const kept: KeptCopy = { copy, listeners, fail: (error) => this.#dropCopy(kept, error) };
      this.store.copies.add(kept);
      return kept;
    })();
    this.#copies.set(path, opening);
    return opening;
  }

  #dropCopy(kept: KeptCopy, error: Error): void {
    if (!this.store.copies.delete(kept)) return;
    for (const listener of kept.listeners) listener(error);
    const { from, to } = kept.copy.pieces;
    for (let index = from; index <= to; index++) if (kept.copy.has(index) && !this.store.has(index)) this.forget(index);
    kept.copy.close().catch(() => {});
  }

  /** Puts into a copy what others already have, and checks what its file had before. */
  async #fill(copy: WholeCopy): Promise<void> {
    if (copy.file.length === 0) return;
    for (let index = copy.pieces.from; index <= copy.pieces.to && !this.failed.aborted; index++) {
      if (copy.has(index)) {
        if (this.store.has(index)) this.#found(index);
      } else if (this.store.has(index)) {
        await this.#putInto(copy, index);
      } else if (await this.store.readFound(index)) {
        for (const kept of this.store.copiesWith(index)) await kept.copy.add(index);
        this.#found(index);
      }
    }
    if (!this.failed.aborted) await copy.endCheck();
  }

  /** Does nothing when the piece has just been let go. */
  async #putInto(copy: WholeCopy, index: number): Promise<void> {
    let piece: Uint8Array;
    try {
      piece = await this.store.read(index, 0, lengthOfPiece(this.store.contents!, index));
    } catch (error) {
      if (this.store.has(index)) throw error;
      return;
    }
    await copy.write(index, piece);
  }

  #found(index: number): void {
    if (this.#torrent.destroyed || this.#torrent.bitfield.get(index)) return;
    this.#torrent._markVerified(index);
    for (const wire of this.#torrent.wires) wire.have(index);
  }
}

/** Without the form that IPv4 addresses take on IPv6 sockets. */
export function addressOf({ remoteAddress = "" }: Wire): string {
  return remoteAddress.replace(/^::ffff:/, "");
}

async function readMetadata(metadata: unknown): Promise<ParsedTorrent> {
  if (metadata instanceof Uint8Array) return parseTorrentBytes(metadata);
  return metadata as ParsedTorrent;
}
