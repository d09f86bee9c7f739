import { askCore } from "../../core_bridge/index.ts";
import type { Item, MediaType } from "../../shared/messages/index.ts";

export interface TmdbQuery {
  readonly type: MediaType;
  readonly id: number;
  readonly language: string;
}

interface Kept {
  readonly item: Item;
  /** Made from what a page already knew; the full details have yet to be asked for. */
  readonly isSeed: boolean;
}

const maxEntries = 100;
const answerTimeoutMs = 10_000;

const kindOf = (type: MediaType) => (type === "movie" ? "movie" : "tv");
const keyOf = ({ type, id, language }: TmdbQuery) => `${kindOf(type)}:${id}:${language}`;

/** Titles' details that were fetched in this run. */
export class TmdbDetails {
  readonly #kept = new Map<string, Kept>();
  readonly #requests = new Map<string, Promise<Item | null>>();

  /** Null when the service has no such title. `passThrough` goes along with the request. */
  async get(query: TmdbQuery, passThrough: () => string): Promise<Item | null> {
    const key = keyOf(query);
    const kept = this.#kept.get(key);
    if (kept && !kept.isSeed) return kept.item;
    let request = this.#requests.get(key);
    if (!request) {
      request = this.#fetch(query, passThrough()).finally(() => this.#requests.delete(key));
      this.#requests.set(key, request);
    }
    return request;
  }

  /** Changes what is kept, or begins with the given details. */
  update(item: Item, language: string, change: (item: Item) => Item): void {
    // Titles that the service doesn't know share one id.
    if (item.id < 1) return;
    const key = keyOf({ ...item, language });
    const kept = this.#kept.get(key);
    this.#keep(key, { item: change(kept?.item ?? item), isSeed: kept?.isSeed ?? true });
  }

  async #fetch(query: TmdbQuery, eeuurr: string): Promise<Item | null> {
    const { type, id, language } = query;
    const request = { type: kindOf(type), tmdbId: id, eeuurr, language } as const;
    const { item } = await askCore("GetDetailsItemReq", request, "GetDetailsItemResp", {
      timeoutMs: answerTimeoutMs,
      // A film and a series can have the same id; an answer without a title doesn't say whose it is.
      matches: ({ item }) => (item ? item.id === id && kindOf(item.type) === kindOf(type) : this.#requests.size === 1),
    });
    if (!item) return null;
    const key = keyOf(query);
    const known = this.#kept.get(key)?.item;
    const complete: Item = {
      ...item,
      team: item.team ?? known?.team ?? null,
      trailers: item.trailers ?? known?.trailers ?? null,
      releaseDates: item.releaseDates ?? known?.releaseDates ?? null,
    };
    this.#keep(key, { item: complete, isSeed: false });
    return complete;
  }

  #keep(key: string, entry: Kept): void {
    this.#kept.set(key, entry);
    if (this.#kept.size > maxEntries) this.#kept.delete(this.#kept.keys().next().value!);
  }
}
