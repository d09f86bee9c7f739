/*
 * Searches the current site for a text and publishes the progress as one state signal: loading,
 * then found or failed, and idle after a clear. Starting a search or clearing aborts the one
 * before, so a late answer can't overwrite a newer state.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

export type SiteSearchState =
  { readonly kind: "idle" | "loading" | "failed" } | { readonly kind: "found"; readonly items: readonly ItemBox[] };

export const siteAnswerTimeoutMs = 15_000;

/** Searches the current site; the newest search counts. */
export class SiteSearch {
  readonly #state = signal<SiteSearchState>({ kind: "idle" });
  #text = "";
  #current = new AbortController();

  readonly state: ReadonlySignal<SiteSearchState> = this.#state;

  async search(text: string): Promise<void> {
    const siteId = find("appStateController").currentSite.value?.id;
    // A blank text or no current site leaves the running search and its state untouched.
    if (!text.trim() || siteId === undefined) return;
    this.#text = text.trim();
    this.#current.abort();
    this.#current = new AbortController();
    const { signal: current } = this.#current;
    this.#state.value = { kind: "loading" };
    const limited = AbortSignal.any([current, AbortSignal.timeout(siteAnswerTimeoutMs)]);
    const items = await find("catalogueSearchService").searchSite(this.#text, siteId, true, limited);
    // Only a replaced or cleared search stops here. A timeout aborts `limited` but not `current`,
    // so that search still settles its own state.
    if (current.aborted) return;
    this.#state.value = items ? { kind: "found", items } : { kind: "failed" };
  }

  /** Searches for the same once more. */
  retry(): Promise<void> {
    return this.search(this.#text);
  }

  /** Forgets what was found. */
  clear(): void {
    this.#current.abort();
    this.#state.value = { kind: "idle" };
  }
}
