/*
 * Works out which sites know a title and whether one of them is a torrent site, and builds a
 * series entry from an episode. The provider pairs are the first source for sites and idSite the
 * fallback. Series entries are copies, so the episode passed in stays unchanged.
 */
import { jsonMapOrEmpty } from "../json/json_in_text.ts";
import { entriesOf, isJsonObject, jsonText, objectFromEntries, parseJson } from "../json/ordered_json.ts";
import { log } from "../log.ts";
import type { ItemBox } from "../messages/index.ts";
import { extraTextOf } from "./item_extras.ts";
import { withoutEpisodeSuffix } from "./item_keys.ts";

let extraTorrentSiteIds: readonly string[] = [];

/** Sites that count as torrent sites beside those that say so; a setting. */
export function setExtraTorrentSiteIds(ids: readonly string[]): void {
  // Replaces the earlier list and doesn't add to it.
  extraTorrentSiteIds = ids;
}

/** The ids of the sites that know the title. */
export function episodeProviders(item: ItemBox | null): string[] {
  if (!item) return [];
  try {
    const pairs = parseJson(item.idProvPairsSlug);
    const sites = isJsonObject(pairs) ? entriesOf(pairs).map(([key]) => key.trim()) : [];
    // Blank keys don't count; if no other key is left, idSite below is used.
    if (sites.some(Boolean)) return sites.filter(Boolean);
  } catch (error) {
    log(`Could not decode episode providers: ${error}`);
  }
  const site = item.idSite?.trim();
  return site ? [site] : [];
}

/** Whether the title comes from one of the torrent sites. */
export function providerSetTest(item: ItemBox, torrentSiteIds: readonly string[]): boolean {
  const plain = (id: string) => id.trim().toLowerCase();
  const torrentSites = new Set([...extraTorrentSiteIds, ...torrentSiteIds].map(plain));
  // idSite is added again because episodeProviders leaves it out when the pairs name sites.
  return [...episodeProviders(item), item.idSite ?? ""].map(plain).some((id) => id !== "" && torrentSites.has(id));
}

/** The series of an episode that is playing. */
export function episodeAsSeriesItem(episode: ItemBox): ItemBox {
  return {
    ...episode,
    id: withoutEpisodeSuffix(episode.id),
    title: episode.title.replace(/^E\d+xT\d+\s*-\s*/i, "") || episode.title,
    type: "tv",
    season: null,
    episode: null,
    optionsMovieEnc: null,
  };
}

function lastPathSegment(address: string): string | null {
  try {
    // The base lets a relative address be parsed; only the path is used, so "/serie/the-show/"
    // gives "the-show". A broken percent escape throws and ends as null.
    const { pathname } = new URL(address, "https://site.invalid/");
    const segment = pathname.split("/").findLast(Boolean);
    return segment === undefined ? null : decodeURIComponent(segment);
  } catch {
    return null;
  }
}

/** The series entry that an episode's address of the series page leads to. */
export function seriesItemFromDetailsUrl(episode: ItemBox): ItemBox | null {
  const address = extraTextOf(episode, "detailsUrl");
  if (!address) return null;
  const pairs = new Map(entriesOf(jsonMapOrEmpty(episode.idProvPairsSlug)));
  const site = episode.idSite?.trim() ?? "";
  // Without a site of its own, the episode uses its first pair; with neither there is no series
  // entry.
  const pairKey = site || pairs.keys().next().value;
  if (pairKey === undefined) return null;
  pairs.set(pairKey, address);

  // Strips the language mark and everything from the chapter word on: "(LAT) The Show - Capítulo
  // 5" becomes "The Show".
  const ownTitle = episode.title
    .replace(/^\((?:LAT|SUB)\)\s*/i, "")
    .replace(/(?<!\s)\s*(?:[-–—]\s*)?(?:cap[ií]tulo|episodio)\s*\d.*/is, "")
    .trim();
  const title = extraTextOf(episode, "seriesTitle") ?? ownTitle;
  // A new Map is made so that the episode's own extra data isn't altered; from null it starts
  // empty.
  const dataExtra = new Map(episode.dataExtra).set("detailsUrl", address).set("isChapter", "false");
  if (title) dataExtra.set("seriesTitle", title);
  return {
    ...episode,
    id: `${episode.idSite === null ? "series" : site}-${lastPathSegment(address) ?? episode.id}-series`,
    title: title || episode.title,
    type: "tv",
    idProvPairsSlug: jsonText(objectFromEntries(pairs)),
    season: null,
    episode: null,
    dataExtra,
  };
}
