/*
 * Fetches details, seasons, episodes and related titles from the sites and turns their cards into
 * items for the application. A title's place is a pair of site and slug read from the item;
 * `indexPair` chooses among several, and a place that doesn't exist gives null. Recommendations,
 * collections and lookups by TMDB id go to Lumora1.
 */
import { episodeOf, itemOf, placesOf } from "./items.js";
import { askSite } from "./world.js";

const kindOf = (type) => (type === "movie" ? "movie" : "tv");

/** For a title that comes from no site, such as one from an actor's list. */
async function placeByTmdbId({ idTmdb, type }) {
  // Without an id no request is made. The empty pair leaves `site` undefined, which the caller
  // takes as not found.
  const [card] = idTmdb == null ? [] : await askSite("Lumora1", "known", { tmdb: idTmdb, kind: kindOf(type) });
  return card ? ["Lumora1", card.slug] : [];
}

export async function getDataDetails({ itemBox }) {
  // The first place wins; the lookup by id runs only when the item names no site.
  const [site, slug] = placesOf(itemBox)[0] ?? (await placeByTmdbId(itemBox));
  if (!site) return null;
  const card = await askSite(site, `titles/${slug}`);
  const fresh = itemOf(card, site);
  // Progress and favourites are kept under the id that was asked about.
  const item = { ...fresh, id: itemBox.id, dataInfoExtra: card.facts };
  // `pages` holds the season labels, and a label's index is what getPageEpisodes takes as
  // `indexPage`.
  return card.kind === "tv" ? { itemBox: item, pages: card.seasons } : { itemBox: item };
}

export async function getSeasonsFromProvider({ indexPair, itemBox }) {
  const [site, slug] = placesOf(itemBox)[indexPair] ?? [];
  return site ? (await askSite(site, `titles/${slug}`)).seasons : null;
}

export async function getPageEpisodes({ indexPage, indexPair, itemBox }) {
  const [site, slug] = placesOf(itemBox)[indexPair] ?? [];
  if (!site) return null;
  const cards = await askSite(site, `titles/${slug}/episodes`, { index: indexPage });
  return cards.map((card) => episodeOf(card, itemBox, site, slug));
}

export async function getRecommendationsItems({ idItemTmdb, mediaType }) {
  const cards = await askSite("Lumora1", "similar", { tmdb: idItemTmdb, kind: kindOf(mediaType) });
  return cards.map((card) => itemOf(card, "Lumora1"));
}

export async function getCollectionItems({ idCollection }) {
  if (idCollection == null) return [];
  const cards = await askSite("Lumora1", `collections/${idCollection}`);
  return cards.map((card) => itemOf(card, "Lumora1"));
}
