/*
 * Gives the application one entry point into the engine: a global object whose method takes a
 * request as encoded JSON text, looks the named function up in a table and passes on its result.
 */
import { getEngineBundle } from "./configuration.js";
import {
  getCollectionItems,
  getDataDetails,
  getPageEpisodes,
  getRecommendationsItems,
  getSeasonsFromProvider,
} from "./details.js";
import { loadLinksByUrl } from "./links.js";
import {
  cancelIfoMediasExtractors,
  cancelInfoMediasOptOrDeepLinks,
  getIfoMediasExtractors,
  getInfoMediasOptOrDeepLinks,
} from "./options.js";
import { getDataMain, getSectionsDatamain } from "./pages.js";
import { getPopularSearches, searchInSingleSite } from "./search.js";

const methods = {
  getEngineBundle,
  getDataMain,
  getSectionsDatamain,
  searchInSingleSite,
  getPopularSearches,
  getDataDetails,
  getSeasonsFromProvider,
  getPageEpisodes,
  getRecommendationsItems,
  getCollectionItems,
  getInfoMediasOptOrDeepLinks,
  cancelInfoMediasOptOrDeepLinks,
  getIfoMediasExtractors,
  cancelIfoMediasExtractors,
  loadLinksByUrl,
};

globalThis._MYAPP = {
  async requestDataJs(text) {
    const { nameFunc, args } = JSON.parse(decodeURIComponent(text));
    // Only the table's own keys count, so an inherited name such as toString is refused rather
    // than called.
    if (!Object.hasOwn(methods, nameFunc)) throw new Error(`Unknown method ${nameFunc}`);
    return methods[nameFunc](args ?? {});
  },
};
