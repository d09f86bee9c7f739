import type { IncomingMessage, ServerResponse } from "node:http";
import { extname } from "node:path";
import { isFromTorrent } from "../../src/shared/managed_folders.ts";
import type {
  PreparedMedia,
  PrepareOptions,
  Registration,
  RenewalOutcome,
  SourceDescription,
} from "../../src/shared/media_service/index.ts";
import { dashType, hlsType } from "../../src/shared/playlist_types.ts";
import { isRefusedStatus } from "../../src/shared/refused_status.ts";
import { byteReaderFor, totalLength } from "./byte_reader.ts";
import { SpareProcess } from "./converter/spare_process.ts";
import { ConverterDoor } from "./converter_door.ts";
import { MediaFault } from "./media_fault.ts";
import type { MediaInfo, SubtitleCues } from "./media_info.ts";
import { mediaPath, readMediaPath } from "./media_paths.ts";
import { describePlainMp4 } from "./mp4/describe_mp4.ts";
import { playsDirectly, treatmentsFor } from "./playback/browser_support.ts";
import { classifiedBytes, classify } from "./playback/classify.ts";
import { type CutOptions, cutFilm, type FilmPieces } from "./playback/film_pieces.ts";
import { serveFilmStream } from "./playback/film_stream.ts";
import { Playback } from "./playback/playback.ts";
import { GuardedConnections, type PeerScope } from "./relay/guarded_connections.ts";
import { askOrigin, OriginConnections, type OriginLimits } from "./relay/origin_request.ts";
import { answerFault, type FindOther, Relay } from "./relay/relay.ts";
import { type HostSource, type RegisteredSource, SourceRegistry } from "./source_registry.ts";

export type MediaServiceOptions = {
  /** Whether a file may be played. Asked anew for every request. */
  allowFile(path: string): boolean | Promise<boolean>;
  log(text: string): void;
  /** Where playlists that a torrent saved may lead; default: "anywhere", but not to this machine. */
  torrentPeers?: PeerScope;
  limits?: Partial<OriginLimits>;
  /** Media are served to other devices, which learn nothing of where they come from. */
  findOther?: FindOther;
};

const directTypes: Record<string, string> = {
  hls: hlsType,
  dash: dashType,
  webm: "video/webm",
  mp3: "audio/mpeg",
  ogg: "audio/ogg",
  flac: "audio/flac",
  wav: "audio/wav",
  aac: "audio/aac",
};

export class MediaService {
  readonly #options: MediaServiceOptions;
  readonly #limits: OriginLimits;
  readonly #registry = new SourceRegistry();
  readonly #connections = new OriginConnections();
  readonly #guardedConnections: GuardedConnections;
  /** Owners that play what a torrent saved. */
  readonly #guarded = new Set<string>();
  readonly #relay: Relay;
  readonly #converterDoor: ConverterDoor;
  readonly #playbacks = new Map<string, Playback>();
  readonly #spare = new SpareProcess();
  readonly #statusListeners = new Map<string, Set<(status: number) => void>>();

  constructor(options: MediaServiceOptions) {
    this.#options = options;
    this.#limits = { responseMs: 15_000, stallMs: 30_000, ...options.limits };
    this.#guardedConnections = new GuardedConnections(options.torrentPeers ?? "anywhere");
    this.#relay = new Relay({
      allowFile: options.allowFile,
      limits: this.#limits,
      connections: this.#connections,
      guardedConnections: this.#guardedConnections,
      tellsAddresses: options.findOther === undefined,
      findOther: options.findOther,
      onStatus: (source, status) => {
        if (isRefusedStatus(status))
          for (const listener of this.#statusListeners.get(source.token) ?? []) listener(status);
      },
    });
    this.#converterDoor = new ConverterDoor(this.#registry, this.#relay);
  }

  /** Something will soon be played: it will start sooner. */
  expect(): void {
    this.#spare.prepare();
  }

  /** For a source that belongs to no playback: it stays until the service closes. */
  register(source: SourceDescription): Registration {
    return this.registerFor("", source);
  }

  /** `releaseOwner` frees everything that was registered for the same owner. A file is named by its real path. */
  registerFor(owner: string, description: HostSource): Registration {
    if (description.kind === "file" && isFromTorrent(description.url)) this.#guarded.add(owner);
    const { token } = this.#registry.register(owner, { ...description, isGuarded: this.#guarded.has(owner) });
    return { token, path: mediaPath(token, "source") };
  }

  async releaseOwner(owner: string): Promise<void> {
    const released = this.#registry.releaseOwner(owner);
    this.#guarded.delete(owner);
    await Promise.all(
      released.map(async ({ token, spool }) => {
        void spool?.close();
        this.#statusListeners.delete(token);
        const playback = this.#playbacks.get(token);
        this.#playbacks.delete(token);
        if (playback?.pid !== undefined) this.#spare.prepare();
        await playback?.close();
      }),
    );
    if (this.#registry.owners().length === 0) this.#closeConnections();
  }

  /** Puts another address behind the same path, when the same file stands there. */
  async renew(token: string, origin: { url: string; headers?: Record<string, string> }): Promise<RenewalOutcome> {
    const source = this.#find(token);
    const headers = origin.headers ?? {};
    if (origin.url === source.url && JSON.stringify(headers) === JSON.stringify(source.headers ?? {}))
      return "unchanged";
    const length = await this.#lengthAt(origin.url, headers).catch(() => undefined);
    if (length === undefined) return "failed";
    if (length !== null && source.length !== null && length !== source.length) return "incompatible: another length";
    source.url = origin.url;
    source.headers = headers;
    source.fault = null;
    return "applied";
  }

  /** Calls back whenever the origin answers 401, 403 or 410, in mid-play too. */
  onOriginStatus(token: string, listener: (status: number) => void): () => void {
    const listeners = this.#statusListeners.get(token) ?? new Set();
    this.#statusListeners.set(token, listeners.add(listener));
    this.#find(token).pinned = true;
    return () => listeners.delete(listener);
  }

  /** The last failure to read a source; null while all is well. For a player that only knows that it has failed. */
  faultOf(token: string): MediaFault | null {
    return this.#registry.find(token)?.fault ?? null;
  }

  /** Throws a `MediaFault` when it can't be played. */
  async probe(token: string): Promise<MediaInfo> {
    const source = this.#find(token);
    source.pinned = true;
    const nameHint = source.contentHint ?? extname(URL.parse(source.url)?.pathname ?? source.url);
    if (/m3u8|hls|mpd|dash/i.test(nameHint)) {
      const found = await this.#classify(source);
      if (typeof found === "object") return found;
    }
    if (/mp4|m4v/i.test(nameHint)) {
      const plain = await describePlainMp4(byteReaderFor(await this.#converterDoor.fileAddress(source)));
      if (plain !== null) return plain;
      if (source.fault !== null) throw source.fault;
    }
    const playback = await this.#playbackOf(source);
    try {
      return await playback.open();
    } catch (error) {
      if (!(error instanceof MediaFault) || error.code !== "damaged") throw error;
      const found = await this.#classify(source);
      if (typeof found === "object") return found;
      throw found === "medium" ? error : new MediaFault("not_media");
    }
  }

  async prepare(token: string, options: PrepareOptions): Promise<PreparedMedia> {
    const source = this.#find(token);
    const before = this.#playbacks.get(token);
    // After a failure another file may stand there, and a broadcast has gone on
    if (source.fault !== null || (source.isPlaying && before?.isEndless)) await before?.rest();
    source.length = null;
    source.fault = null;
    source.isPlaying = false;
    let media = await this.probe(token);
    const isPlaylist = media.container === "hls" || media.container === "dash";
    if (isPlaylist ? !options.convert : !options.convert && playsDirectly(media, options.canPlay)) {
      await this.#playbacks.get(token)?.rest();
      const mimeType = directTypes[media.container] ?? (media.video.length > 0 ? "video/mp4" : "audio/mp4");
      return { mode: "direct", path: mediaPath(token, "source"), mimeType, durationMs: media.durationMs, media };
    }
    if (isPlaylist && !source.isPlaylist) {
      // What a file on this device names would be read without asking whether it may be
      if (source.kind === "file") throw new MediaFault("unsupported");
      source.isPlaylist = true;
      await this.#playbacks.get(token)?.close();
      this.#playbacks.delete(token);
    }
    const playback = await this.#playbackOf(source);
    if (isPlaylist) media = await playback.open();
    const treatments = treatmentsFor(media, options.canPlay);
    playback.treatments = treatments;
    return {
      mode: treatments.video === "encode" ? "transcode" : "remux",
      path: mediaPath(token, "stream"),
      mimeType: "video/mp4",
      durationMs: media.durationMs,
      media,
    };
  }

  /** For players that read a film in pieces. */
  async cut(token: string, options: CutOptions): Promise<FilmPieces> {
    const source = this.#find(token);
    const read = byteReaderFor(await this.#converterDoor.fileAddress(source));
    const pieces = await cutFilm(await this.#playbackOf(source), read, options);
    source.isPlaying = true;
    return pieces;
  }

  /** Subtitles of a track, text or pictures, around a place: the medium isn't read from its beginning for them. */
  async cues(token: string, index: number, fromMs: number, toMs: number): Promise<SubtitleCues> {
    const playback = await this.#playbackOf(this.#find(token));
    return playback.call("cues", { index, fromMs, toMs });
  }

  /** A small JPEG of the picture near a position. */
  async thumbnail(token: string, positionMs: number, width: number): Promise<Uint8Array> {
    const playback = await this.#playbackOf(this.#find(token));
    return playback.call("thumbnail", { positionMs, width });
  }

  /** Answers a request for a registered source, whatever path it came by. */
  serve(token: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    return this.#relay.serve(this.#find(token), request, response);
  }

  /** Answers requests for registered sources; false for every other address. */
  async handle(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const [path = "", query] = (request.url ?? "").split("?");
    const place = readMediaPath(path);
    if (place === null) return false;
    const { token, area } = place;
    const source = this.#registry.find(token);
    try {
      if (source === undefined) throw new MediaFault("http_404");
      if (area === "source") await this.#relay.serve(source, request, response);
      else if (area === "stream") {
        source.isPlaying = true;
        await serveFilmStream(await this.#playbackOf(source), new URLSearchParams(query), response);
      } else throw new MediaFault("http_404");
    } catch (error) {
      const fault = error instanceof MediaFault ? error : new MediaFault("converter");
      if (!(error instanceof MediaFault)) this.#options.log(`media: ${String(error)}`);
      // A stream that breaks off can't say why
      if (source !== undefined && area === "stream" && fault.code !== "released") source.fault ??= fault;
      answerFault(response, fault);
    }
    return true;
  }

  /** The processes at work, for measurements. */
  converterPids(): number[] {
    return [...this.#playbacks.values()].flatMap((playback) => playback.pid ?? []);
  }

  async close(): Promise<void> {
    await Promise.all(this.#registry.owners().map((owner) => this.releaseOwner(owner)));
    this.#closeConnections();
    await this.#spare.close();
    await this.#converterDoor.close();
  }

  #closeConnections(): void {
    this.#connections.close();
    this.#guardedConnections.close();
  }

  #find(token: string): RegisteredSource {
    const source = this.#registry.find(token);
    if (source === undefined) throw new MediaFault("released");
    return source;
  }

  async #playbackOf(source: RegisteredSource): Promise<Playback> {
    const address = await this.#converterDoor.addressFor(source);
    // The owner may have gone while the door was opened
    this.#find(source.token);
    const playback =
      this.#playbacks.get(source.token) ?? new Playback(source, address, this.#options.log, () => this.#spare.take());
    this.#playbacks.set(source.token, playback);
    return playback;
  }

  async #classify(source: RegisteredSource) {
    const read = byteReaderFor(await this.#converterDoor.fileAddress(source));
    try {
      return classify(await read(0, classifiedBytes));
    } catch (error) {
      throw source.fault ?? error;
    }
  }

  /** Null when the origin doesn't tell. */
  async #lengthAt(url: string, headers: Record<string, string>): Promise<number | null> {
    const { response } = await askOrigin({
      url,
      method: "GET",
      headers,
      requestHeaders: { range: "bytes=0-0" },
      limits: this.#limits,
      connections: this.#connections,
    });
    response.on("error", () => {});
    response.destroy();
    if ((response.statusCode ?? 500) >= 400) throw new MediaFault("unreachable");
    const { "content-range": range, "content-length": length } = response.headers;
    return range === undefined && length !== undefined ? Number(length) : totalLength(range);
  }
}

export function createMediaService(options: MediaServiceOptions): MediaService {
  return new MediaService(options);
}
