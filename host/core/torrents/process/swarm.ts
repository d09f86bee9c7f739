/*
 * Shares one torrent client among the sessions, so that a torrent used several times is opened
 * only once. `use` reads a magnet link or a .torrent file, limits its addresses to the allowed
 * scope and counts users by info hash. The last `release` closes the torrent, and a new `use` of
 * the same one waits until that is done. Peers that send forged blocks are banned by address for
 * the whole client, not just for one torrent.
 */
import { readFile, stat } from "node:fs/promises";
import { isIP, isIPv6, Socket } from "node:net";
import type { LineWatch } from "../../../../src/shared/line_watch.ts";
import { forbiddenTo, type PeerScope } from "../../../media/relay/guarded_connections.ts";
import { watchForgedBlocks } from "./forged_blocks.ts";
import { joinWrites } from "./joined_writes.ts";
import {
  type LibraryClient,
  type ParsedTorrent,
  parseTorrent,
  type WebSeed,
  WebTorrent,
  type Wire,
} from "./library.ts";
import { skipPadding } from "./padding.ts";
import { searchWhenAlone } from "./peer_search.ts";
import { addressOf, SharedTorrent } from "./shared_torrent.ts";
import { parseTorrentBytes } from "./torrent_bytes.ts";
import { readFromServer } from "./web_seed.ts";
import { completeMessages } from "./whole_messages.ts";

const largestTorrentFile = 32 * 1024 * 1024;
/** Of trackers, and of servers that have the files: each of them is asked at once. */
const mostAddresses = 100;
const onlyVersion2 = "Torrents of version 2 alone are not supported.";

/** All torrents in use, each of them once. */
export class Swarm {
  readonly #client: LibraryClient;
  readonly #scope: PeerScope;
  readonly #line: LineWatch;
  readonly #torrents = new Map<string, { readonly shared: SharedTorrent; users: number }>();
  /** Addresses that sent wrong data. */
  readonly #banned = new Set<string>();
  /**
   * Torrents that are shutting down. `use` waits for them, so that one isn't opened again while
   * its old instance still closes.
   */
  readonly #closing = new Map<string, Promise<void>>();

  constructor(scope: PeerScope, line: LineWatch, log: (line: string) => void) {
    this.#scope = scope;
    this.#line = line;
    const isNear = scope === "thisMachine";
    // Within this machine the client looks for no peers through DHT or the local network, and it
    // listens on loopback alone, at a port that the system picks.
    this.#client = new WebTorrent({
      dht: !isNear,
      lsd: !isNear,
      // With it a peer that speaks only TCP takes most of a minute to deliver.
      utp: false,
      // Some peers talk to nobody else.
      secure: 1,
      natUpnp: false,
      natPmp: false,
      ...(isNear && { torrentPort: { port: 0, host: "127.0.0.1" } }),
    });
    this.#client.on("error", (error: Error) => log(`torrents: ${error.message}`));
    const forbidden = forbiddenTo(scope);
    // A name could lead anywhere
    const isOutside = (host: string) => !isIP(host) || forbidden.check(host, isIPv6(host) ? "ipv6" : "ipv4");
    // The library asks this object about addresses. It looks into `#banned` on every call, so a
    // ban holds for later connections at once.
    this.#client.blocked = { contains: (host) => this.#banned.has(host) || isOutside(host) };
  }

  /** `release` it when it isn't needed any more. */
  async use(source: string): Promise<{ shared: SharedTorrent; release(): Promise<void> }> {
    // "xs" are addresses that anybody may write into a link, for the library to fetch.
    const { xs: _, ...known } = await readSource(source);
    const parsed = this.#withinScope(known);
    const { infoHash } = parsed;
    // From here to the entry in `#torrents` there is no other `await`. Two calls for the same
    // torrent therefore can't both find it absent and open it twice.
    await this.#closing.get(infoHash);
    const running = this.#torrents.get(infoHash);
    const entry = running ?? { shared: this.#open(parsed), users: 0 };
    this.#torrents.set(infoHash, entry);
    entry.users++;
    // Another source of the same torrent may name other trackers or servers, so the running one is
    // told of them.
    if (running) entry.shared.offer(parsed);
    let isReleased = false;
    return {
      shared: entry.shared,
      release: async () => {
        // A second call must not count down again, or it would take the torrent from another user.
        if (isReleased) return;
        isReleased = true;
        if (--entry.users > 0) return;
        this.#torrents.delete(infoHash);
        const closing = entry.shared.close();
        // Entered in the same step in which the torrent leaves `#torrents`, so `use` finds it in
        // one map or the other.
        this.#closing.set(infoHash, closing);
        await closing;
        // Removes only its own promise, not that of a later closing of the same torrent.
        if (this.#closing.get(infoHash) === closing) this.#closing.delete(infoHash);
      },
    };
  }

  #open(parsed: ParsedTorrent): SharedTorrent {
    return new SharedTorrent((store) => {
      // `deselect` keeps the library from fetching every piece by itself, and with no cache slots
      // it holds no second copy of pieces in memory.
      const torrent = this.#client.add(parsed, { preloadedStore: store, storeCacheSlots: 0, deselect: true });
      torrent.on("wire", (wire: Wire) => {
        // A banned peer goes before anything is attached to its connection.
        if (this.#banned.has(addressOf(wire))) return wire.destroy();
        const isWebSeed = wire.type === "webSeed";
        const peer = [...torrent._peers.values()].find((other) => other.wire === wire);
        if (isWebSeed) readFromServer(peer!.conn as WebSeed, torrent, store.contents!);
        if (peer?.conn instanceof Socket) joinWrites(peer.conn);
        skipPadding(wire, store);
        completeMessages(wire);
      });
      searchWhenAlone(torrent, this.#line);
      watchForgedBlocks(torrent, store, (sender) => {
        // A server may be wrong about one torrent alone
        if (sender.type === "webSeed") sender.destroy();
        else this.#ban(addressOf(sender));
      });
      return torrent;
    });
  }

  /**
   * The set keeps the address from coming back, and `drop` ends what it still has open in any
   * torrent in use.
   */
  #ban(address: string): void {
    this.#banned.add(address);
    for (const { shared } of this.#torrents.values()) shared.drop(address);
  }

  #withinScope(parsed: ParsedTorrent): ParsedTorrent {
    // An address that can't be parsed has no host and so doesn't count as near. Outside the scope
    // "anywhere" it is left out.
    const isNear = (address: string) => isLoopback(URL.parse(address)?.hostname ?? "");
    const some = (addresses: readonly string[]) =>
      (this.#scope === "anywhere" ? addresses : addresses.filter(isNear)).slice(0, mostAddresses);
    return { ...parsed, announce: some(parsed.announce), urlList: some(parsed.urlList) };
  }
}

/** A magnet link or the path of a .torrent file. */
async function readSource(source: string): Promise<ParsedTorrent> {
  if (/^magnet:/i.test(source)) {
    // The library decodes only some of the values
    const link = source.replace(/^magnet:/i, "magnet:").replace(/%3A/gi, ":");
    // Chosen beforehand but used only when parsing fails. A link that names both versions parses
    // by its version 1 hash and goes through.
    const fault = /[?&]xt=urn:btmh:/i.test(link) ? onlyVersion2 : "This magnet link names no torrent.";
    return parseTorrent(link).catch(() => Promise.reject(new Error(fault)));
  }
  const { size } = await stat(source).catch(() => Promise.reject(new Error("The torrent file is not there.")));
  // Checked before reading, so that a huge file isn't loaded into memory first.
  if (size > largestTorrentFile) throw new Error("The torrent file is too large.");
  const bytes = await readFile(source);
  const fault = bytes.includes("12:meta versioni2e") ? onlyVersion2 : "The torrent file is damaged.";
  return parseTorrentBytes(bytes).catch(() => Promise.reject(new Error(fault)));
}

/**
 * `URL` keeps the brackets around an IPv6 host, hence "[::1]".
 */
function isLoopback(host: string): boolean {
  return host === "localhost" || host === "[::1]" || /^(::ffff:)?127\./.test(host);
}
