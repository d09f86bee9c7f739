import type { ExternalLinkQuery, ExternalLinkSite, Item, ItemBox } from "../messages/index.ts";
import { extraTextOf } from "./item_extras.ts";

const hosts: Record<ExternalLinkSite, string> = { filmaffinity: "www.filmaffinity.com", imdb: "www.imdb.com" };

/** The hosts of the two outside sites are settings. */
export function setExternalLinkHosts(next: Partial<Record<ExternalLinkSite, string>>): void {
  Object.assign(hosts, next);
}

function yearOf(date: string | null | undefined): number | null {
  const text = date?.split("-")[0]?.trim() ?? "";
  return /^\d+$/.test(text) ? Number(text) : null;
}

/** All that is known of a title, for finding its page on an outside site. */
export function externalLinkQueryFor(site: ExternalLinkSite, entry: ItemBox, item: Item | null): ExternalLinkQuery {
  return {
    site,
    title: entry.title,
    originalTitle: entry.originalTitle ?? item?.originalTitle ?? null,
    year: entry.year ?? yearOf(entry.releaseDate ?? item?.releaseDate ?? item?.firstAirDate),
    mediaType: entry.type === "movie" ? "movie" : "tv",
    tmdbId: entry.idTmdb ?? (item && item.id >= 1 ? item.id : null),
    imdbId: item?.imdbId ?? item?.externalIds?.imdbId ?? extraTextOf(entry, "idImdb"),
    wikidataId: item?.externalIds?.wikidataId ?? null,
  };
}

/** Without the keys that have no value. */
export function externalLinkQueryToJson(query: ExternalLinkQuery): Record<string, unknown> {
  return Object.fromEntries(Object.entries(query).filter(([, value]) => value !== null));
}

/** The site's own search, for when nobody found the page. */
export function externalLinkFallbackUrl(query: ExternalLinkQuery): string {
  const title = encodeURIComponent(query.title);
  if (query.site === "filmaffinity") {
    return `https://${hosts.filmaffinity}/es/search.php?stype=title&stext=${title}`;
  }
  const year = query.year === null ? "" : encodeURIComponent(` ${query.year}`);
  return `https://${hosts.imdb}/find/?q=${title}${year}&s=tt`;
}
