import type { ItemBoxPage } from "../../app_state/app_state_controller.ts";
import { noteEngineFault } from "../../content_engine/requests/engine_fault.ts";
import { requestEngineData } from "../../content_engine/requests/engine_request.ts";
import { titleDataAccess } from "../../content_engine/startup/engine_configuration.ts";
import { find } from "../../services/registry.ts";
import { itemBoxToJson, readableItems } from "../../shared/items/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";
import { itemBoxPageFromJson } from "./item_box_page.ts";
import { TitleIds } from "./title_ids.ts";
import { TmdbDetails } from "./tmdb_details.ts";
import { withoutDiacritics } from "./without_diacritics.ts";

declare module "../../services/registry.ts" {
  interface Services {
    catalogueSearchService: CatalogueSearchService;
  }
}

const maxPopularSearches = 10;

/** What the catalogue knows of titles, beyond the pages that list them. */
export class CatalogueSearchService {
  readonly appState = find("appStateController");
  readonly engineActions = find("engineActionService");
  readonly #theme = find("themeService");
  readonly #details = new TmdbDetails();
  readonly titleIds = new TitleIds();

  /** In which details are asked for. */
  get detailsLanguageCode(): string {
    return this.#theme.locale.value ?? "en";
  }

  /** The engine's own details; null when it has none. Without a limit unless the caller gives one. */
  async fetchDataDetails(item: ItemBox, signal?: AbortSignal): Promise<ItemBoxPage | null> {
    const answer = await requestEngineData(
      { method: "getDataDetails", args: { itemBox: itemBoxToJson(item) } },
      signal,
    );
    return isJsonObject(answer) ? itemBoxPageFromJson(answer) : null;
  }

  /** The seasons of a series as the site delivers them. `serverIndex` counts the title's sites. */
  async fetchSeasonsFromProvider(serverIndex: number, item: ItemBox, signal?: AbortSignal): Promise<string[]> {
    const args = { indexPair: serverIndex, itemBox: itemBoxToJson(item) };
    const answer = await requestEngineData({ method: "getSeasonsFromProvider", args }, signal);
    return Array.isArray(answer) ? answer.map(String) : [];
  }

  /** `pageIndex` is the season's place in the site's own list. */
  async fetchPageEpisodes(
    pageIndex: number,
    serverIndex: number,
    item: ItemBox,
    signal?: AbortSignal,
  ): Promise<ItemBox[]> {
    const args = { indexPage: pageIndex, itemBox: itemBoxToJson(item), indexPair: serverIndex };
    const answer = await requestEngineData({ method: "getPageEpisodes", args }, signal);
    return readableItems(answer, titleFault("getPageEpisodes"));
  }

  /** Null for a title without TMDB id. Fails when no answer comes within ten seconds. */
  async getTmdbDetails({ type, idTmdb }: ItemBox): Promise<Item | null> {
    if (idTmdb === null || idTmdb < 1) return null;
    return this.#details.get({ type, id: idTmdb, language: this.detailsLanguageCode }, titleDataAccess);
  }

  /** Adds to the kept details what a page has found out. */
  updateTmdbDetails(item: Item, change: (item: Item) => Item): void {
    this.#details.update(item, this.detailsLanguageCode, change);
  }

  /** Null when the site gave no usable answer. `isTracked` searches count for the popular ones. */
  async searchSite(text: string, siteId: string, isTracked: boolean, signal?: AbortSignal): Promise<ItemBox[] | null> {
    const args = { filterTerm: withoutDiacritics(text), idSite: siteId, trackSearch: isTracked };
    const answer = await requestEngineData({ method: "searchInSingleSite", args }, signal);
    if (!Array.isArray(answer)) return null;
    return this.titleIds.ofSite(readableItems(answer, titleFault("searchInSingleSite")));
  }

  /** At most ten; null asks for those of all sites. */
  async popularSearches(siteId: string | null, signal?: AbortSignal): Promise<string[]> {
    const answer = await requestEngineData({ method: "getPopularSearches", args: { idSite: siteId } }, signal);
    const terms = (Array.isArray(answer) ? answer : []).filter((term) => typeof term === "string" && term.trim());
    return [...new Set(terms as string[])].slice(0, maxPopularSearches);
  }
}

const titleFault = (method: string) => (error: unknown) =>
  noteEngineFault(`A title from ${method} was left out`, error);
