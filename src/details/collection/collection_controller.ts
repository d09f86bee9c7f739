/*
 * Loads a collection's titles as soon as it is made and offers them as read-only signals.
 * Disposing aborts the request and keeps a late answer from being written.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { requestEngineData } from "../../content_engine/requests/engine_request.ts";
import { find } from "../../services/registry.ts";
import { readableItems } from "../../shared/items/index.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";

const limitMs = 30_000;

/** The titles of the collection that a film belongs to. */
export class CollectionController {
  readonly item: Item;
  readonly #items = signal<readonly ItemBox[]>([]);
  readonly #loading = signal(true);
  /**
   * Tells closing apart from the time limit, which has a signal of its own.
   */
  readonly #closed = new AbortController();

  readonly items: ReadonlySignal<readonly ItemBox[]> = this.#items;
  readonly loading: ReadonlySignal<boolean> = this.#loading;

  constructor(item: Item) {
    this.item = item;
    void this.#load();
  }

  dispose(): void {
    this.#closed.abort();
  }

  async #load(): Promise<void> {
    const { belongsToCollection, type } = this.item;
    const args = { idCollection: belongsToCollection?.id ?? null, mediaType: type };
    // Whichever comes first ends the request: closing, or 30 seconds.
    const stop = AbortSignal.any([this.#closed.signal, AbortSignal.timeout(limitMs)]);
    const answer = await requestEngineData({ method: "getCollectionItems", args }, stop);
    const items = await find("catalogueSearchService").titleIds.ofSite(readableItems(answer));
    // Checks closing only; a timeout doesn't set this signal.
    if (this.#closed.signal.aborted) return;
    // Set before loading ends, so the page doesn't show its empty state first.
    this.#items.value = items;
    this.#loading.value = false;
  }
}
