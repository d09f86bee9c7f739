import type { IncomingMessage, ServerResponse } from "node:http";
import { dashStart } from "../../../../src/shared/dash/dash_start.ts";
import { withPlainNames } from "../../../../src/shared/dash/plain_names.ts";
import type { RenewalOutcome } from "../../../../src/shared/media_service/index.ts";
import { dashType } from "../../../../src/shared/playlist_types.ts";
import { type ExposedFilm, noFormats, sendText } from "../exposed_film.ts";
import type { FilmParts } from "../film_parts.ts";
import type { PlaylistText } from "../hls/hls_film.ts";
import { manifestForReceiver } from "./manifest.ts";

interface DashFilmOptions {
  /** Path under which the receiver finds the film. It ends with a slash. */
  readonly folder: string;
  readonly root: PlaylistText;
  readonly parts: FilmParts;
  /** With `headers` in place of those that the source came with. */
  readManifest(url: string, headers?: Readonly<Record<string, string>>): Promise<PlaylistText>;
}

/** A DASH film. What its manifest names keeps its path, below a number for its site. */
export class DashFilm implements ExposedFilm {
  readonly fileName = "film.mpd";
  readonly mimeType = dashType;
  readonly formats = noFormats;
  readonly #options: DashFilmOptions;
  #root: PlaylistText;
  #isFresh = true;
  /** Their numbers. Only these are passed on. */
  readonly #sites = new Map<string, number>();
  readonly #origins: string[] = [];
  /** Where the film lay before, and where it lies now. */
  #moved: { readonly from: string; readonly to: string } | null = null;

  constructor(options: DashFilmOptions) {
    this.#options = options;
    this.#root = options.root;
  }

  async serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    if (path === this.fileName) return sendText(request, response, await this.#manifest(originOf(request)), dashType);
    const [, site, rest] = /^d(\d+)(\/.*)$/.exec(path) ?? [];
    const origin = site && this.#origins[Number(site)];
    if (!origin || rest === undefined) return false;
    const query = /\?.*$/.exec(request.url ?? "")?.[0] ?? "";
    return this.#options.parts.serve(async () => this.#now(origin + rest + query), request, response);
  }

  async renew(url: string, headers: Readonly<Record<string, string>>): Promise<RenewalOutcome> {
    const root = await this.#options.readManifest(url, headers).catch(() => null);
    if (root === null) return "failed";
    this.#moved = { from: this.#moved?.from ?? folderOf(this.#root.url), to: folderOf(root.url) };
    this.#root = root;
    this.#isFresh = true;
    return "applied";
  }

  /** `gateway`: its origin. Some players can't resolve a path alone. */
  async #manifest(gateway: string): Promise<string> {
    // Of a live film it grows
    if (!this.#isFresh && dashStart(this.#root.text)?.isLive) {
      this.#root = await this.#options.readManifest(this.#root.url);
    }
    this.#isFresh = false;
    return manifestForReceiver(withPlainNames(this.#root.text), this.#root.url, (address) => {
      const { origin, pathname, search } = new URL(address);
      const site = this.#sites.get(origin) ?? this.#origins.push(origin) - 1;
      this.#sites.set(origin, site);
      return `${gateway}${this.#options.folder}d${site}${pathname}${search}`;
    });
  }

  #now(address: string): string {
    const moved = this.#moved;
    return moved && address.startsWith(moved.from) ? moved.to + address.slice(moved.from.length) : address;
  }
}

/** As whoever asks names it; empty when that is no name. */
function originOf({ headers }: IncomingMessage): string {
  return URL.parse(`http://${headers.host}`)?.origin ?? "";
}

function folderOf(url: string): string {
  return new URL(".", url).href;
}
