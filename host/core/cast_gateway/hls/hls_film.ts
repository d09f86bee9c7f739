/*
 * Serves an HLS source to a receiver under names of the gateway's own: `film.m3u8` is the first
 * playlist, `p2.m3u8` the third media playlist of a master, and `p2/s7.ts` a part of that one.
 * Media playlists are rewritten when they are asked for, and the addresses behind their parts are
 * kept in `#sent`, where a request for a part looks them up. A renewal replaces `#root` and
 * empties `#sent`, so names that the receiver already holds lead to the new addresses.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { isHls } from "../../../../src/shared/hls/hls_lines.ts";
import { type HlsPlaylist, isHlsMaster, readHls } from "../../../../src/shared/hls/read_hls.ts";
import type { RenewalOutcome } from "../../../../src/shared/media_service/index.ts";
import { hlsType } from "../../../../src/shared/playlist_types.ts";
import { type ExposedFilm, type SegmentFormats, sendText } from "../exposed_film.ts";
import type { FilmParts } from "../film_parts.ts";
import { GatewayFailure } from "../gateway_failure.ts";
import type { OriginText } from "../origin.ts";
import { masterForReceiver, playlistsOfMaster, type TrackChoice } from "./master_playlist.ts";
import { mediaForReceiver, type ReceiverPlaylist } from "./media_playlist.ts";

/** What a playlist of that source says. */
export interface PlaylistText {
  readonly text: string;
  /** After redirects. */
  readonly url: string;
}

interface HlsFilmOptions {
  readonly root: PlaylistText;
  readonly choice: TrackChoice;
  readonly formats: SegmentFormats;
  readonly parts: FilmParts;
  /** With `headers` in place of those that the source came with. */
  readPlaylist(url: string, headers?: Readonly<Record<string, string>>): Promise<PlaylistText>;
  /** Waits for another address when the origin has refused. */
  isRenewedAfter(error: unknown): Promise<boolean>;
}

const partPath = /^p(\d+)\/([^/]+)$/;

/** An HLS film whose playlists name everything by its place, never by its address. */
export class HlsFilm implements ExposedFilm {
  readonly fileName = "film.m3u8";
  readonly mimeType = hlsType;
  readonly formats: SegmentFormats;
  readonly #options: HlsFilmOptions;
  #root: FirstPlaylist;
  /** As the receiver last got them. */
  readonly #sent = new Map<number, ReceiverPlaylist>();

  constructor(options: HlsFilmOptions) {
    this.#options = options;
    this.formats = options.formats;
    this.#root = firstPlaylist(options.root);
  }

  /**
   * False for a playlist number out of range and for a path of no known form. `p0/s7.ts` gives
   * index 0 and name `s7.ts`; its address is passed on as a function, so that it can be looked up
   * again after a renewal.
   */
  async serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    if (path === this.fileName) return sendText(request, response, await this.#firstPlaylist(), hlsType);
    const playlist = /^p(\d+)\.m3u8$/.exec(path)?.[1];
    if (playlist !== undefined) {
      const found = await this.#playlist(Number(playlist), `p${playlist}/`);
      return found !== null && sendText(request, response, found.text, hlsType);
    }
    const [, index, name = ""] = partPath.exec(path) ?? [];
    return index !== undefined && this.#options.parts.serve(() => this.#find(Number(index), name), request, response);
  }

  async renew(url: string, headers: Readonly<Record<string, string>>): Promise<RenewalOutcome> {
    // The new headers are handed over because the session takes them on only after the answer
    // "applied".
    const found = await this.#options.readPlaylist(url, headers).catch(() => null);
    if (found === null) return "failed";
    const root = firstPlaylist(found);
    const { master, playlists } = this.#root;
    // The receiver goes on with the numbers it has: with three playlists before and two now,
    // `p2.m3u8` would lead nowhere. The old root stays in use then.
    if ((root.master === null) !== (master === null) || root.playlists.length !== playlists.length) {
      return "incompatible: other playlists";
    }
    this.#root = root;
    // A whole playlist is answered from here without another read, so its old addresses would
    // stay.
    this.#sent.clear();
    return "applied";
  }

  async #firstPlaylist(): Promise<string> {
    const { text, master, playlists } = this.#root;
    // Without a master the source is itself playlist 0. Its parts lie in `p0/`, as seen from
    // `film.m3u8`.
    if (master === null) return (await this.#playlist(0, "p0/"))!.text;
    const names = new Map(playlists.map((address, index) => [address, `p${index}.m3u8`]));
    return masterForReceiver(text, master, this.#options.choice, (address) => names.get(address)!);
  }

  async #playlist(index: number, folder: string): Promise<ReceiverPlaylist | null> {
    if (index >= this.#root.playlists.length) return null;
    const known = this.#sent.get(index);
    if (known?.isWhole) return known;
    // The text that opened the film, or came with a renewal, serves once and saves a second read.
    // Later requests read a playlist again as long as it may grow.
    const isFirst = known === undefined && this.#root.master === null;
    const { text, url } = isFirst ? this.#root : await this.#read(index);
    const playlist = mediaForReceiver(text, url, folder);
    const kept = known ? { ...playlist, parts: withFormerParts(playlist.parts, known.parts) } : playlist;
    this.#sent.set(index, kept);
    return kept;
  }

  async #read(index: number): Promise<PlaylistText> {
    try {
      return await this.#options.readPlaylist(this.#root.playlists[index]!);
    } catch (error) {
      // A renewal has replaced `#root`, so the address is taken from it anew. A second failure
      // goes to the caller.
      if (!(await this.#options.isRenewedAfter(error))) throw error;
      return this.#options.readPlaylist(this.#root.playlists[index]!);
    }
  }

  async #find(index: number, name: string): Promise<string | null> {
    // An unknown name, as after a renewal or when a live playlist has moved on, leads through the
    // playlist once more before it counts as gone.
    const known = this.#sent.get(index)?.parts.get(name);
    return known ?? (await this.#playlist(index, `p${index}/`))?.parts.get(name) ?? null;
  }
}

/** A live playlist drops parts that the receiver may just be asking for. */
function withFormerParts(parts: ReceiverPlaylist["parts"], former: ReceiverPlaylist["parts"]): Map<string, string> {
  // The new address wins for a name in both. With 5 parts now, the last 15 names stay at most;
  // with none now, nothing is cut and the former ones stay.
  const all = new Map([...former, ...parts]);
  for (const name of [...all.keys()].slice(0, -3 * parts.size)) all.delete(name);
  return all;
}

interface FirstPlaylist extends PlaylistText {
  /** Null: it names no others. */
  readonly master: HlsPlaylist | null;
  /** The addresses of the media playlists, which may be its own. */
  readonly playlists: readonly string[];
}

function firstPlaylist({ text, url }: PlaylistText): FirstPlaylist {
  const playlist = readHls(text, url);
  return isHlsMaster(playlist)
    ? { text, url, master: playlist, playlists: playlistsOfMaster(playlist) }
    : { text, url, master: null, playlists: [url] };
}

export function playlistText({ bytes, url }: OriginText): PlaylistText {
  // Also removes a byte order mark, which JavaScript counts as white space.
  const text = bytes.toString().trimStart();
  if (!isHls(text)) throw new GatewayFailure("notMedia", "The source is no playlist.");
  return { text, url };
}
