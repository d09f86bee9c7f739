/*
 * Answers requests about titles and people from the metadata service, and ratings from a film
 * review site too. Each handler looks its record up through foundOr, which turns a failure or a
 * missing record into a fallback, and then sends one answer. Trailers, release dates and ratings
 * also pass through a queue that keeps them in the order of their requests; the other answers go
 * out as soon as they are ready. All connections share the language that was asked for last.
 */
import { errorText } from "../../../src/shared/log.ts";
import type { Item, Rating } from "../../../src/shared/messages/index.ts";
import type { titleRequests } from "../../../src/shared/messages/titles.ts";
import { fetchText } from "../../web/fetch_bytes.ts";
import type { CoreConnection, CoreHandlers } from "../core.ts";
import { OutsidePages, type OutsideSites } from "../links/outside_pages.ts";
import { TmdbClient, type TmdbOptions } from "../tmdb/client.ts";
import { AnswersInOrder } from "./answers_in_order.ts";
import { ratingOnPage } from "./page_rating.ts";
import { imagesOf, peopleOf, titlesOf } from "./person_records.ts";
import { TitleSource } from "./title_source.ts";

export interface TitlesOptions extends TmdbOptions, OutsideSites {
  /** The service's web site, for the pages that viewers open. */
  readonly tmdbSiteUrl: string;
}

export interface Titles {
  readonly handlers: Pick<CoreHandlers, keyof typeof titleRequests>;
  close(): Promise<void>;
}

/** Details, credits, trailers, dates, ratings and people. Every request is answered once, also when nothing is found. */
export function createTitles(options: TitlesOptions): Titles {
  const client = new TmdbClient(options);
  const source = new TitleSource(client);
  const pages = new OutsidePages(client, options);
  // Aborted by close; each lookup on the review site listens to it besides its own time limit.
  const closed = new AbortController();
  // One queue for each kind, so that a slow rating doesn't hold back trailers or dates.
  const trailers = new AnswersInOrder();
  const releaseDates = new AnswersInOrder();
  const ratings = new AnswersInOrder();
  // Requests about people name no language; they follow requests that do.
  let language = "en";

  // Null, undefined and an error all end in the fallback, but only an error is logged. The
  // handlers can therefore send without a catch of their own.
  async function foundOr<T>(connection: CoreConnection, what: string, fallback: T, find: () => Promise<T | undefined>) {
    try {
      // The await has to stand inside the try; a promise returned as it is would reject past the
      // catch.
      return (await find()) ?? fallback;
    } catch (error) {
      connection.log(`No ${what}: ${errorText(error)}`);
      return fallback;
    }
  }

  // The handlers get here before their first await, so a later request can't change the language
  // of a lookup that has begun.
  const detailsOf = (item: Item) => source.item(item.id, item.type, language);

  async function tmdbRating(item: Item): Promise<Rating | undefined> {
    const details = await detailsOf(item);
    // Covers a missing title and a missing average. An average of 0 still gives a rating here,
    // while ratingOnPage takes 0 for none.
    if (details?.voteAverage == null) return undefined;
    const site = options.tmdbSiteUrl;
    const url = site ? `${site}/${item.type === "movie" ? "movie" : "tv"}/${item.id}` : null;
    return { site: "tmdb", score: details.voteAverage, votes: details.voteCount ?? 0, url };
  }

  async function filmaffinityRating(item: Item): Promise<Rating | undefined> {
    // Nine seconds for both steps together, since finding the page and reading it share this
    // signal.
    const signal = AbortSignal.any([closed.signal, AbortSignal.timeout(9_000)]);
    const page = await pages.filmaffinity(
      {
        mediaType: item.type,
        tmdbId: item.id,
        imdbId: item.imdbId,
        wikidataId: item.externalIds?.wikidataId ?? null,
      },
      signal,
    );
    if (!page) return undefined;
    const rating = ratingOnPage(await fetchText(page.url, { signal, maxBytes: 4 * 1024 * 1024 }));
    return rating ? { site: "filmaffinity", ...rating, url: page.url } : undefined;
  }

  // A site without an entry is not an error: the optional call gives undefined, and the request is
  // answered with null.
  const ratingFinders: Partial<Record<Rating["site"], (item: Item) => Promise<Rating | undefined>>> = {
    tmdb: tmdbRating,
    filmaffinity: filmaffinityRating,
  };

  return {
    handlers: {
      async GetDetailsItemReq({ type, tmdbId, language: asked }, connection) {
        // Kept for later requests as well, such as those about people; an empty language means
        // English.
        language = asked || "en";
        const item = await foundOr(connection, "details", null, () => source.item(tmdbId, type, language));
        connection.send("GetDetailsItemResp", { item });
      },
      async GetTeamReq({ item, language: asked }, connection) {
        language = asked || "en";
        // The fallback keeps the title's id, so that an empty team still tells which title it
        // belongs to.
        const none = { id: item.id, cast: [], crew: [] };
        const team = await foundOr(connection, "credits", none, async () => (await detailsOf(item))?.team ?? undefined);
        connection.send("GetTeamResp", { team });
      },
      GetTrailerReq({ item, language: asked }, connection) {
        language = asked || "en";
        const none = { id: item.id, results: [] };
        const work = foundOr(connection, "trailers", none, async () => (await detailsOf(item))?.trailers ?? undefined);
        return trailers.send(connection, work, (trailer) => connection.send("GetTrailerResp", { trailer }));
      },
      GetDatesReleasedReq({ item }, connection) {
        const work = foundOr(
          connection,
          "release dates",
          [],
          async () => (await detailsOf(item))?.releaseDates ?? undefined,
        );
        return releaseDates.send(connection, work, (dates) => connection.send("GetDatesReleasedResp", { dates }));
      },
      GetRatingReq({ item, site }, connection) {
        const work = foundOr<Rating | null>(connection, `${site} rating`, null, async () =>
          ratingFinders[site]?.(item),
        );
        return ratings.send(connection, work, (rating) => connection.send("GetRatingResp", { rating }));
      },
      async GetPeopleReq({ personId }, connection) {
        const person = await foundOr(connection, "person", null, () => source.person(personId, language));
        connection.send("GetPeopleResp", { personId, people: person && peopleOf(person) });
      },
      async GetPeopleImagesReq({ personId }, connection) {
        const person = await foundOr(connection, "person's pictures", null, () => source.person(personId, language));
        connection.send("GetPeopleImagesResp", { personId, images: person && imagesOf(personId, person) });
      },
      async GetItemBoxPeopleReq({ personId }, connection) {
        const person = await foundOr(connection, "person's titles", null, () => source.person(personId, language));
        // The current time becomes the updatedAt of each entry.
        connection.send("GetItemBoxPeopleResp", { personId, items: person ? titlesOf(person, Date.now()) : [] });
      },
    },
    async close() {
      closed.abort();
      client.close();
    },
  };
}
