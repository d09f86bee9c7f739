import type { EventEmitter } from "node:events";

/* The library declares no types: this is what is used of it, its inner workings of the pinned version included. */

export interface ParsedTorrent {
  readonly infoHash: string;
  readonly name?: string;
  announce: string[];
  urlList: string[];
  /** Of peers that a magnet link names. */
  readonly peerAddresses?: readonly string[];
  xs?: unknown;
  /** Only with the metadata. */
  readonly info?: { readonly files?: readonly { readonly attr?: Uint8Array }[] };
  readonly length?: number;
  readonly pieceLength?: number;
  readonly lastPieceLength?: number;
  readonly pieces?: readonly string[];
  readonly files?: readonly { readonly path: string; readonly length: number; readonly offset: number }[];
}

export interface Wire extends EventEmitter {
  /** "webSeed": a server that has the files. */
  readonly type: string;
  /** Web seeds have none. */
  readonly remoteAddress?: string;
  readonly isSeeder: boolean;
  /** `reqq`: how many requests the peer takes at once. */
  readonly peerExtendedHandshake?: { reqq?: number };
  readonly lt_donthave?: { donthave(index: number): void };
  /** What came of the next message, and what it takes. */
  readonly _bufferSize: number;
  readonly _parserSize: number;
  _write(data: Uint8Array, done: (error: Error | null) => void): void;
  downloadSpeed(): number;
  have(index: number): void;
  request(index: number, offset: number, length: number, done: Answer): void;
  destroy(): void;
}

/** What answers the requests to a web seed. */
export interface WebSeed {
  readonly url: string;
  httpRequest(index: number, offset: number, length: number, done: Answer): void;
}

export type Answer = (error: Error | null, bytes?: Uint8Array) => void;

interface Selection {
  readonly from: number;
  readonly to: number;
  readonly offset: number;
  readonly priority: number;
  readonly isStreamSelection: true;
}

export interface ChunkStore {
  get(index: number, options: unknown, done?: Answer): void;
  put(index: number, bytes: Uint8Array, done: (error: Error | null) => void): void;
  close(done: (error: Error | null) => void): void;
  destroy(done: (error: Error | null) => void): void;
}

interface Tracker {
  /** Asks for peers now. */
  update(): void;
  destroy(): void;
}

export interface LibraryTorrent extends EventEmitter {
  readonly infoHash: string;
  /** Missing for a moment after the torrent was added. */
  announce?: string[];
  readonly urlList: string[];
  readonly info?: ParsedTorrent["info"];
  readonly files: NonNullable<ParsedTorrent["files"]>;
  /** Only its own trackers may know of it. */
  readonly private?: boolean;
  /** Null until the torrent looks for peers. */
  readonly discovery: {
    _announce: string[];
    tracker: Tracker;
    /** Null for a private torrent, and where only this machine is asked. */
    readonly dht: object | null;
    _createTracker(): Tracker;
    /** Fails without `dht`. */
    _dhtAnnounce(): void;
  } | null;
  readonly metadata: Uint8Array | null;
  readonly destroyed: boolean;
  readonly ready: boolean;
  readonly done: boolean;
  readonly downloadSpeed: number;
  readonly wires: readonly Wire[];
  readonly bitfield: { get(index: number): boolean };
  readonly _peersLength: number;
  readonly _peers: ReadonlyMap<string, { readonly wire: Wire | null; readonly conn: unknown }>;
  readonly _critical: boolean[];
  readonly _selections: { clear(): void; insert(selection: Selection): void };
  addPeer(address: string): boolean;
  addWebSeed(url: string): void;
  _onMetadata(metadata: unknown): Promise<void>;
  _updateSelections(): void;
  _markVerified(index: number): void;
  _markUnverified(index: number): void;
  _checkDone(): void;
  destroy(options: object, done: () => void): void;
}

export interface LibraryClient extends EventEmitter {
  blocked: { contains(host: string): boolean };
  add(torrent: ParsedTorrent, options: object): LibraryTorrent;
  destroy(done: () => void): void;
}

const names = { client: "webtorrent", parser: "parse-torrent" };

export const { default: WebTorrent }: { default: new (options: object) => LibraryClient } = await import(names.client);

/** Reads a magnet link or the bytes of a .torrent file. */
export const { default: parseTorrent }: { default: (source: string | Uint8Array) => Promise<ParsedTorrent> } =
  await import(names.parser);
