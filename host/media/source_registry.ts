import { randomBytes } from "node:crypto";
import type { SourceDescription } from "../../src/shared/media_service/index.ts";
import type { MediaFault } from "./media_fault.ts";
import type { OriginCookies } from "./relay/origin_request.ts";
import type { Spool } from "./relay/spool.ts";

/** What only the host itself can say of a source. */
export type HostSource = SourceDescription & {
  cookies?: OriginCookies | undefined;
  /** In place of what the origin says. */
  contentType?: string | undefined;
  /** It was named by a torrent's playlist. */
  isGuarded?: boolean;
  /** A source that is played as such, not one of the many parts of a playlist: it stays until its owner goes. */
  isMedium?: boolean;
};

export type RegisteredSource = HostSource & {
  readonly token: string;
  /** Whole length in bytes as first told by the origin; null until then. */
  length: number | null;
  /** The last failure to reach or read the origin, cleared by the next success. */
  fault: MediaFault | null;
  /** It stays until its owner goes. */
  pinned: boolean;
  /** The converting process has begun to make a film of it. */
  isPlaying: boolean;
  /** A playlist that is converted: the converting process may ask for what it names. */
  isPlaylist: boolean;
  /** What an origin has sent that can't be asked for pieces; null for all others. */
  spool: Spool | null;
};

/** Parts of a playlist are registered again with every request, so the least recently used ones can go. */
const maxPartsOfAnOwner = 2000;

export class SourceRegistry {
  readonly #byToken = new Map<string, RegisteredSource>();
  /** For each owner its sources by what identifies them, the least recently used first. */
  readonly #byOwner = new Map<string, Map<string, RegisteredSource>>();

  /** The same source registered again by the same owner keeps its token. */
  register(owner: string, description: HostSource): RegisteredSource {
    const sources = this.#byOwner.get(owner) ?? new Map<string, RegisteredSource>();
    this.#byOwner.set(owner, sources);
    const identity = JSON.stringify([description.kind, description.url, description.headers ?? {}]);
    let source = sources.get(identity);
    sources.delete(identity);
    if (source === undefined) {
      source = {
        ...description,
        token: randomBytes(18).toString("base64url"),
        length: null,
        fault: null,
        pinned: description.isMedium ?? false,
        isPlaying: false,
        isPlaylist: false,
        spool: null,
      };
      this.#byToken.set(source.token, source);
    }
    sources.set(identity, source);
    if (sources.size > maxPartsOfAnOwner) this.#dropOldestPart(sources);
    return source;
  }

  find(token: string): RegisteredSource | undefined {
    return this.#byToken.get(token);
  }

  releaseOwner(owner: string): RegisteredSource[] {
    const sources = [...(this.#byOwner.get(owner)?.values() ?? [])];
    this.#byOwner.delete(owner);
    for (const source of sources) this.#byToken.delete(source.token);
    return sources;
  }

  owners(): string[] {
    return [...this.#byOwner.keys()];
  }

  #dropOldestPart(sources: Map<string, RegisteredSource>): void {
    for (const [identity, source] of sources) {
      if (source.pinned) continue;
      sources.delete(identity);
      this.#byToken.delete(source.token);
      return;
    }
  }
}
