import { randomBytes } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { languageTag } from "../../../src/shared/languages/read_language.ts";
import type { RenewalOutcome } from "../../../src/shared/media_service/index.ts";
import { largestSubtitle } from "../../../src/shared/subtitles/files/subtitle_file_names.ts";
import { webAddress } from "../../../src/shared/web_address.ts";
import { type ExposedFilm, sendText } from "./exposed_film.ts";
import { GatewayFailure } from "./gateway_failure.ts";
import { type OriginAccess, readOrigin, withoutCredentials } from "./origin.ts";
import type { SourceArgs } from "./source_args.ts";
import { readSubtitleFile, srtOf, webVttOf } from "./subtitles.ts";

const renewalLimitMs = 15_000;
const subtitleLimitMs = 30_000;
/** A film may be paused for a night. */
const idleLimitMs = 24 * 3_600_000;
/** Once the application has left the receiver, only the receiver itself can go on with the film. */
const leftLimitMs = 30 * 60_000;
const betweenLooksMs = 60_000;

interface GatewaySessionOptions {
  /** Paths of the files that the receiver may ask for, by their keys. */
  readonly localResources: ReadonlyMap<string, string>;
  /** Addresses of the subtitles that the receiver may ask for. */
  readonly remoteSubtitles: ReadonlySet<string>;
  /** Of subtitles, by the names that the receiver asks for. */
  readonly subtitleLanguages: Readonly<Record<string, string>>;
  /** A renewal tells only what has changed. */
  readRenewal(renewal: JsonObject): SourceArgs;
  /** No receiver has asked for anything for long. */
  onExpiry(): void;
  /** The origin no longer serves the film. */
  onRefusal(status: number): void;
}

/** What one receiver may reach, below a path that nobody can guess. */
export class GatewaySession {
  readonly id = randomBytes(18).toString("base64url");
  readonly #options: GatewaySessionOptions;
  #film: ExposedFilm | null = null;
  #access: OriginAccess;
  readonly #closed = new AbortController();
  /** Runs while a refused source waits for another address. */
  #renewal: PromiseWithResolvers<boolean> | null = null;

  readonly #expiry: NodeJS.Timeout;
  readonly #open = new Set<ServerResponse>();
  #idleLimitMs = idleLimitMs;
  #lastUse = Date.now();
  #sentBytes = 0;

  constructor(access: OriginAccess, options: GatewaySessionOptions) {
    this.#access = access;
    this.#options = options;
    this.#expiry = setInterval(() => this.#lookForUse(), betweenLooksMs).unref();
  }

  get access(): OriginAccess {
    return this.#access;
  }

  get closed(): AbortSignal {
    return this.#closed.signal;
  }

  get film(): ExposedFilm {
    if (!this.#film) throw new GatewayFailure("unknownSession", "The source is not open yet.");
    return this.#film;
  }

  set film(film: ExposedFilm) {
    this.#film = film;
  }

  /** `path` is relative to that of the session. False when there is no such thing. */
  async serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const end = () => response.destroy();
    this.#closed.signal.addEventListener("abort", end);
    this.#lastUse = Date.now();
    this.#open.add(response);
    response.once("close", () => {
      this.#closed.signal.removeEventListener("abort", end);
      this.#lastUse = Date.now();
      this.#open.delete(response);
    });
    const [area, name = ""] = path.split("/", 2);
    if (area === "l" || area === "r") {
      // Renderers know the older kind alone, and ask for it by this ending
      const isSrt = name.endsWith(".srt");
      const key = isSrt ? name.slice(0, -4) : name;
      const text = area === "l" ? await this.#localSubtitle(key) : await this.#remoteSubtitle(key);
      if (text === null) return false;
      return isSrt
        ? sendText(request, response, srtOf(text), "text/srt; charset=utf-8")
        : sendText(request, response, text, "text/vtt; charset=utf-8");
    }
    return this.film.serve(path, request, response);
  }

  /** Whether the application still steers the receiver. */
  set isSteered(isSteered: boolean) {
    this.#idleLimitMs = isSteered ? idleLimitMs : leftLimitMs;
    this.#lastUse = Date.now();
  }

  async renew(renewal: JsonObject): Promise<RenewalOutcome> {
    const { source: url, headers } = this.#options.readRenewal(renewal);
    const isSame = url === this.#access.url && JSON.stringify(headers) === JSON.stringify(this.#access.headers);
    const outcome = isSame ? "unchanged" : await this.film.renew(url, headers);
    if (outcome === "applied") this.#access = { ...this.#access, url, headers };
    this.#renewal?.resolve(outcome === "applied");
    return outcome;
  }

  /** Tells the application of a refusal, and waits for what it does. All that are refused meanwhile wait together. */
  async waitForRenewal(status: number, signal: AbortSignal): Promise<boolean> {
    if (!this.#renewal) {
      const renewal = Promise.withResolvers<boolean>();
      this.#renewal = renewal;
      const limit = setTimeout(() => renewal.resolve(false), renewalLimitMs);
      void renewal.promise.then(() => {
        clearTimeout(limit);
        this.#renewal = null;
      });
      this.#options.onRefusal(status);
    }
    const gone = Promise.withResolvers<boolean>();
    signal.addEventListener("abort", () => gone.resolve(false), { once: true });
    return Promise.race([this.#renewal.promise, gone.promise]);
  }

  /** Whether it is worth to ask again after a refusal. */
  async isRenewedAfter(error: unknown): Promise<boolean> {
    const isRefusal = error instanceof GatewayFailure && error.code === "originAuthorizationFailed";
    return isRefusal && this.waitForRenewal(error.status ?? 403, this.#closed.signal);
  }

  close(): void {
    clearInterval(this.#expiry);
    this.#renewal?.resolve(false);
    this.#closed.abort();
  }

  /** One request may bring a whole film, piece by piece. */
  #lookForUse(): void {
    const sentBytes = [...this.#open].reduce((sum, { socket }) => sum + (socket?.bytesWritten ?? 0), 0);
    if (sentBytes !== this.#sentBytes) this.#lastUse = Date.now();
    this.#sentBytes = sentBytes;
    if (Date.now() - this.#lastUse >= this.#idleLimitMs) this.#options.onExpiry();
  }

  async #localSubtitle(key: string): Promise<string | null> {
    const path = this.#options.localResources.get(key);
    return path === undefined ? null : webVttOf(path, await readSubtitleFile(path), this.#languageOf(key));
  }

  /** The name is the address: without the list, whoever sees it could have this machine fetch any other. */
  async #remoteSubtitle(name: string): Promise<string | null> {
    const named = Buffer.from(name, "base64url").toString();
    const address = this.#options.remoteSubtitles.has(named) ? webAddress(named) : null;
    if (!address) return null;
    const signal = AbortSignal.any([this.#closed.signal, AbortSignal.timeout(subtitleLimitMs)]);
    const access = withoutCredentials(this.#access, address.href);
    const { bytes } = await readOrigin(access, address.href, { maxBytes: largestSubtitle, signal });
    return webVttOf(address.pathname, bytes, this.#languageOf(name));
  }

  #languageOf(name: string): string | null {
    return languageTag(this.#options.subtitleLanguages[name] ?? null);
  }
}
