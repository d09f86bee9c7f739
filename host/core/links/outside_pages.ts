/*
 * Turns a title's ids into page addresses. A usable id in the request is taken as it is; otherwise
 * the title service is asked for its external ids. The review site needs one more step, from the
 * Wikidata entity to the site's own number. Null means that no page is known, while failed
 * requests and unreadable answers throw to the caller.
 */
import { fetchText } from "../../web/fetch_bytes.ts";
import type { TmdbClient } from "../tmdb/client.ts";
import { type Fields, fieldsOf, listOf, text } from "../tmdb/fields.ts";

export interface OutsideSites {
  readonly imdbUrl: string;
  readonly filmaffinityUrl: string;
  /** Knows the film review site's ids; without an address such pages aren't found. */
  readonly wikidataUrl: string;
}

export interface OutsidePage {
  readonly url: string;
  /** Which catalogue of ids led to it. */
  readonly source: "imdb" | "tmdb" | "wikidata";
}

/** What is known of a title. */
export interface KnownIds {
  readonly mediaType: string;
  readonly tmdbId: number | null;
  readonly imdbId: string | null;
  readonly wikidataId: string | null;
}

const filmaffinityIdProperty = "P480";

/** Finds a title's page on outside sites by ids alone: a similar name is no proof. */
export class OutsidePages {
  readonly #client: TmdbClient;
  readonly #sites: OutsideSites;

  constructor(client: TmdbClient, sites: OutsideSites) {
    this.#client = client;
    this.#sites = sites;
  }

  async imdb(title: KnownIds): Promise<OutsidePage | null> {
    const base = this.#sites.imdbUrl;
    if (!base) return null;
    const known = imdbIdOf(title.imdbId);
    // An id of the wrong form counts as missing. The title service is asked only then, so a usable
    // id costs no request.
    const id = known ?? imdbIdOf((await this.#externalIds(title)).imdb_id);
    return id ? { url: `${base}/title/${id}/`, source: known ? "imdb" : "tmdb" } : null;
  }

  async filmaffinity(title: KnownIds, signal: AbortSignal): Promise<OutsidePage | null> {
    const base = this.#sites.filmaffinityUrl;
    const wikidata = this.#sites.wikidataUrl;
    if (!base || !wikidata) return null;
    const entity = wikidataIdOf(title.wikidataId) ?? wikidataIdOf((await this.#externalIds(title)).wikidata_id);
    if (!entity) return null;
    const query = new URLSearchParams({
      action: "wbgetclaims",
      entity,
      property: filmaffinityIdProperty,
      format: "json",
    });
    const answer = await fetchText(`${wikidata}/w/api.php?${query}`, { signal, maxBytes: 1024 * 1024 });
    // The number lies at `claims.P480[].mainsnak.datavalue.value`.
    const claims = fieldsOf(fieldsOf(JSON.parse(answer)).claims)[filmaffinityIdProperty];
    const ids = listOf(claims, (claim) => text(fieldsOf(fieldsOf(claim.mainsnak).datavalue).value));
    // The first value of digits alone wins: 932476 gives `/es/film932476.html`. Anything else is
    // passed over, as it would become part of the path.
    const id = ids.find((value) => value !== null && /^\d+$/.test(value));
    return id ? { url: `${base}/es/film${id}.html`, source: "wikidata" } : null;
  }

  /**
   * Without a positive id nothing is asked, and the empty result makes the callers answer null.
   * Every media type but `movie` is looked up as `tv`.
   */
  async #externalIds({ tmdbId, mediaType }: KnownIds): Promise<Fields> {
    if (tmdbId === null || tmdbId < 1) return {};
    const kind = mediaType === "movie" ? "movie" : "tv";
    return (await this.#client.get(`${kind}/${tmdbId}/external_ids`)) ?? {};
  }
}

/**
 * The anchors demand that the whole value is an id, so nothing with a slash or a query gets into
 * an address.
 */
const imdbIdOf = (value: unknown) => text(value)?.match(/^tt\d+$/)?.[0] ?? null;
const wikidataIdOf = (value: unknown) => text(value)?.match(/^Q\d+$/)?.[0] ?? null;
