/*
 * Loads pages of titles on demand and publishes them, with the state of loading, as read-only
 * signals. Each request carries the abort signal that was current when it began; reload and
 * dispose abort it, and an answer that comes after that changes nothing. In the states "loading"
 * and "finished" loadNext returns at once, so callers needn't check first.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

export interface PagedContentOptions {
  /** Null: there is only what is there already. */
  readonly startPage: number | null;
  readonly loadPage: (page: number, signal: AbortSignal) => Promise<readonly ItemBox[]>;
  readonly firstItems?: readonly ItemBox[];
}

export type PagedState = "idle" | "loading" | "failed" | "finished";

/** A list that grows page by page, one request at a time. */
export class PagedContent {
  readonly #options: PagedContentOptions;
  readonly #items = signal<readonly ItemBox[]>([]);
  readonly #state = signal<PagedState>("idle");
  #page = 0;
  #request = new AbortController();

  readonly items: ReadonlySignal<readonly ItemBox[]> = this.#items;
  readonly state: ReadonlySignal<PagedState> = this.#state;

  constructor(options: PagedContentOptions) {
    this.#options = options;
    this.#reset();
  }

  /** After a failure it tries the same page again. */
  async loadNext(): Promise<void> {
    if (this.#state.value === "loading" || this.#state.value === "finished") return;
    this.#state.value = "loading";
    const { signal: wanted } = this.#request;
    try {
      const page = await this.#options.loadPage(this.#page, wanted);
      if (wanted.aborted) return;
      const known = new Set(this.#items.value.map(({ id }) => id));
      // Set.add returns the set, which is truthy, so a title repeated within the page is dropped
      // too: with a and b known, a page of b, c, c adds c once.
      const added = page.filter(({ id }) => !known.has(id) && known.add(id));
      this.#page++;
      this.#items.value = [...this.#items.value, ...added];
      // A page of nothing but known titles ends the list just as an empty one does.
      this.#state.value = added.length > 0 ? "idle" : "finished";
    } catch (error) {
      if (wanted.aborted) return;
      log(`Page ${this.#page} failed: ${errorText(error)}`);
      this.#state.value = "failed";
    }
  }

  reload(): Promise<void> {
    this.#request.abort();
    this.#request = new AbortController();
    // Has to come before loadNext, which would return at once while the state is still "loading"
    // or "finished".
    this.#reset();
    return this.loadNext();
  }

  dispose(): void {
    this.#request.abort();
    this.#state.value = "finished";
  }

  #reset(): void {
    const { firstItems = [], startPage } = this.#options;
    this.#items.value = firstItems;
    this.#page = startPage ?? 0;
    this.#state.value = startPage === null ? "finished" : "idle";
  }
}
