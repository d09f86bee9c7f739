import { randomUUID } from "node:crypto";
import { mkdtemp, realpath, rm, writeFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { AirPlayVideo } from "../../../src/shared/channels/cast.ts";
import { languageTag } from "../../../src/shared/languages/read_language.ts";
import { errorText } from "../../../src/shared/log.ts";
import { largestSubtitle } from "../../../src/shared/subtitles/files/subtitle_file_names.ts";
import { CutFilm } from "../../core/cast_gateway/cut_film.ts";
import { LanServer } from "../../core/cast_gateway/lan_server.ts";
import { readSubtitleFile, webVttOf } from "../../core/cast_gateway/subtitles.ts";
import { createMediaService, MediaFault } from "../../media/index.ts";
import { answerFault } from "../../media/relay/relay.ts";
import type { HostSource } from "../../media/source_registry.ts";
import { fetchBytes } from "../../web/fetch_bytes.ts";
import { CastRefused } from "../cast_refusal.ts";

interface VideoProducerOptions {
  /** The real path behind one from the page. Refuses what the page may not use. */
  resolvePath(path: string): Promise<string>;
  log(line: string): void;
}

export interface ProducedVideos {
  /** Where the receiver finds the film; null when there is none under this port. */
  addressFor(port: number, receiverAddress: string): Promise<string | null>;
  /** The receiver doesn't need the film under this port any more. */
  end(port: number): Promise<void>;
}

interface Production {
  readonly id: string;
  readonly port: number;
  /** An address: what has no end, which receivers read where it comes from. */
  readonly film: CutFilm | string;
}

/** Every receiver of video plays these. */
const played = ["avc1.640028", "mp4a.40.2"];
/** Without a codec for pictures, so that they are encoded as those of most films are. */
const playedInTest = ["mp4a.40.2"];
const testVideo = join(import.meta.dirname, "test_video.mp4");
const subtitleWithinMs = 15_000;

/** Makes of any film H.264 video that a receiver in the network can fetch. One at a time. */
export class VideoProducer implements ProducedVideos {
  readonly #options: VideoProducerOptions;
  readonly #media;
  readonly #server = new LanServer((request, response) => void this.#answer(request, response));
  #current: Production | null = null;
  #latest = "";
  /** Where subtitles lie while they are drawn. */
  #folder: Promise<string> | null = null;

  constructor(options: VideoProducerOptions) {
    this.#options = options;
    // Paths are checked when a film begins, and nobody else registers any.
    this.#media = createMediaService({ allowFile: () => true, log: options.log });
  }

  /** Answers a port of this machine, which also names the film. */
  async start(video: AirPlayVideo): Promise<number> {
    const { url, headers, mimeType } = video;
    const isOnWeb = /^https?:/i.test(url);
    const source: HostSource = isOnWeb
      ? { kind: "network", url, headers: { ...headers }, contentHint: mimeType, isMedium: true }
      : { kind: "file", url: await this.#pathOf(url), isMedium: true };
    const subtitle = await this.#subtitles(video);
    return this.#produce(source, played, subtitle);
  }

  startTest(): Promise<number> {
    return this.#produce({ kind: "file", url: testVideo, isMedium: true }, playedInTest, null);
  }

  async addressFor(port: number, receiverAddress: string): Promise<string | null> {
    if (this.#current?.port !== port) return null;
    const { id, film } = this.#current;
    if (typeof film === "string") return film;
    return `${await this.#server.originFor(receiverAddress)}/${id}/${film.fileName}`;
  }

  async end(port: number): Promise<void> {
    if (this.#current?.port === port) await this.stop();
  }

  async stop(): Promise<void> {
    const before = this.#latest;
    this.#latest = "";
    this.#current = null;
    if (before) await this.#release(before);
  }

  async close(): Promise<void> {
    await this.stop();
    await this.#server.close();
    await this.#media.close();
    if (this.#folder) await rm(await this.#folder, { recursive: true, force: true });
  }

  async #produce(source: HostSource, canPlay: readonly string[], subtitles: string | null): Promise<number> {
    await this.stop();
    const id = randomUUID();
    this.#latest = id;
    try {
      const { token } = this.#media.registerFor(id, source);
      // A playlist is read as one film.
      const { container } = await this.#media.probe(token);
      const isPlaylist = container === "hls" || container === "dash";
      const prepared = isPlaylist ? await this.#media.prepare(token, { canPlay, convert: true }) : null;
      const burntIn = subtitles === null ? undefined : await this.#subtitleFile(id);
      if (burntIn) await writeFile(burntIn, subtitles!);
      const isEndless = container === "hls" && prepared?.durationMs === 0 && isOpenToAll(source);
      const film = isEndless ? source.url : new CutFilm(await this.#media.cut(token, { canPlay, burntIn }));
      const port = Number(new URL(await this.#server.originFor("")).port);
      if (this.#latest !== id) throw new CastRefused("cancelled", "Another film was chosen.");
      this.#current = { id, port, film };
      return port;
    } catch (error) {
      await this.#release(id);
      if (error instanceof CastRefused) throw error;
      throw new CastRefused("unsupportedMedia", `This film could not be made into video: ${errorText(error)}`);
    }
  }

  async #release(id: string): Promise<void> {
    if (!this.#latest) await this.#server.close();
    await this.#media.releaseOwner(id);
    if (this.#folder) await rm(await this.#subtitleFile(id), { force: true });
  }

  async #subtitleFile(id: string): Promise<string> {
    this.#folder ??= realpath(tmpdir()).then((folder) => mkdtemp(join(folder, "lumora-subtitles-")));
    return join(await this.#folder, `${id}.vtt`);
  }

  async #subtitles({ subtitleUrl: url, subtitleHeaders, subtitleLanguage }: AirPlayVideo): Promise<string | null> {
    if (!url) return null;
    try {
      const isOnWeb = /^https?:/i.test(url);
      const bytes = isOnWeb
        ? await download(url, subtitleHeaders ?? {})
        : await readSubtitleFile(await this.#pathOf(url));
      return webVttOf(basename(URL.parse(url)?.pathname ?? url), bytes, languageTag(subtitleLanguage ?? null));
    } catch (error) {
      // The film is worth seeing without them.
      this.#options.log(`Subtitles for a receiver could not be read: ${errorText(error)}`);
      return null;
    }
  }

  #pathOf(name: string): Promise<string> {
    return this.#options.resolvePath(/^file:/i.test(name) ? fileURLToPath(name) : name);
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, id, path = ""] = (request.url ?? "").split("?")[0]!.split("/");
    try {
      const film = this.#current?.id === id ? this.#current!.film : null;
      if (typeof film === "string") throw new MediaFault("http_404");
      if (film && request.method === "OPTIONS") return void response.writeHead(204).end();
      if (film && (await film.serve(path, request, response))) return;
      throw new MediaFault("http_404");
    } catch (error) {
      answerFault(response, error instanceof MediaFault ? error : new MediaFault("converter"));
    }
  }
}

/** Whether a receiver gets it as this machine does. */
function isOpenToAll({ url, headers = {} }: HostSource): boolean {
  const name = URL.parse(url)?.hostname ?? "localhost";
  return Object.keys(headers).length === 0 && !/^(localhost|127\.|\[::1\])/.test(name);
}

async function download(url: string, headers: Readonly<Record<string, string>>): Promise<Uint8Array> {
  const signal = AbortSignal.timeout(subtitleWithinMs);
  const { status, bytes } = await fetchBytes(url, { headers, signal, maxBytes: largestSubtitle });
  if (status !== 200) throw new Error(`The server answered ${status}`);
  return bytes;
}
