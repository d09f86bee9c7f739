/*
 * Asks the content engine for titles similar to a given one and publishes them as a signal. The
 * constructor starts the only load, and both the time limit and dispose can abort its request. The
 * answer passes through readableItems and the catalogue's titleIds before it is published.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { requestEngineData } from "../../content_engine/requests/engine_request.ts";
import { find } from "../../services/registry.ts";
import { readableItems } from "../../shared/items/index.ts";
import { log } from "../../shared/log.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";

const limitMs = 5_000;

/** Titles like this one; none when the engine gives none in time. */
export class RecommendationsController {
  readonly details: Item;
  readonly #items = signal<readonly ItemBox[]>([]);
  readonly #loading = signal(false);
  readonly #closed = new AbortController();

  readonly items: ReadonlySignal<readonly ItemBox[]> = this.#items;
  readonly loading: ReadonlySignal<boolean> = this.#loading;

  constructor(details: Item) {
    this.details = details;
    // For an id below 1 nothing is asked: items stays empty and loading stays false.
    if (details.id >= 1) void this.#load();
  }

  dispose(): void {
    this.#closed.abort();
  }

  async #load(): Promise<void> {
    this.#loading.value = true;
    const { id, type } = this.details;
    const request = { method: "getRecommendationsItems", args: { idItemTmdb: id, mediaType: type } };
    // The time limit keeps a signal of its own next to the joined one, so that the code can tell
    // afterwards whether time ran out; a mere dispose writes no log line.
    const late = AbortSignal.timeout(limitMs);
    const answer = await requestEngineData(request, AbortSignal.any([late, this.#closed.signal]));
    if (late.aborted) log("Optional recommendations timed out; details remain available.");
    const items = await find("catalogueSearchService").titleIds.ofSite(readableItems(answer));
    // Checked after the last await, because dispose can also come while the ids are being looked
    // up. The signals of a closed controller then stay as they are.
    if (this.#closed.signal.aborted) return;
    this.#items.value = items;
    this.#loading.value = false;
  }
}
