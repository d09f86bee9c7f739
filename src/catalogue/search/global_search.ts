import { type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { type CatalogueSite, isTorrentSite } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { pick } from "../../ui_kit/index.ts";
import { siteAnswerTimeoutMs } from "./site_search.ts";

export interface SiteResults {
  readonly site: CatalogueSite;
  readonly items: readonly ItemBox[];
}

export interface GlobalSearchState {
  /** Of the sites that found something, in the order of their answers. */
  readonly results: readonly SiteResults[];
  /** Not yet heard of. */
  readonly waiting: readonly CatalogueSite[];
  readonly failed: readonly CatalogueSite[];
}

/** The streaming sites, which offer the same kind of titles. */
function searchedSites(): CatalogueSite[] {
  const sites = [...find("appStateController").sites.values()];
  return sites.filter((site) => !isTorrentSite(site));
}

/** Such as "3 sitios". */
export function searchedSitesText(): string {
  const { length } = searchedSites();
  return length === 1 ? pick("1 sitio", "1 site") : pick(`${length} sitios`, `${length} sites`);
}

/** Searches all sites side by side. Each one's results show as soon as they are there. */
export class GlobalSearch {
  readonly #state = signal<GlobalSearchState | null>(null);
  #text = "";
  #current = new AbortController();

  /** Null while nothing is searched for. */
  readonly state: ReadonlySignal<GlobalSearchState | null> = this.#state;

  async search(text: string): Promise<void> {
    if (!text.trim()) return;
    this.clear();
    this.#text = text.trim();
    this.#state.value = { results: [], waiting: [], failed: [] };
    await this.#ask(searchedSites());
  }

  /** Asks those that gave no answer once more. */
  async retryFailed(): Promise<void> {
    const sites = this.#state.value?.failed ?? [];
    this.#update((state) => ({ ...state, failed: [] }));
    await this.#ask(sites);
  }

  clear(): void {
    this.#current.abort();
    this.#current = new AbortController();
    this.#state.value = null;
  }

  async #ask(sites: readonly CatalogueSite[]): Promise<void> {
    const { signal: current } = this.#current;
    const service = find("catalogueSearchService");
    this.#update((state) => ({ ...state, waiting: [...state.waiting, ...sites] }));
    const searches = sites.map(async (site) => {
      const limited = AbortSignal.any([current, AbortSignal.timeout(siteAnswerTimeoutMs)]);
      const items = await service.searchSite(this.#text, site.id, false, limited);
      if (current.aborted) return;
      this.#update(({ results, waiting, failed }) => ({
        results: items?.length ? [...results, { site, items }] : results,
        waiting: waiting.filter((other) => other !== site),
        failed: items ? failed : [...failed, site],
      }));
    });
    await Promise.all(searches);
  }

  #update(change: (state: GlobalSearchState) => GlobalSearchState): void {
    if (this.#state.value) this.#state.value = change(this.#state.value);
  }
}
