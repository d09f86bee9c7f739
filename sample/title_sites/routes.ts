/*
 * Serves the web pages that titles link to: a title database, a review site and an archive, plus a
 * lookup that leads from an entity id to a review number. The three page replies work alike: they
 * read an id from the path, find the title and have the same page drawn with another name, rating
 * and link pattern. Each link pattern has to match the expression that reads it back.
 */
import type { Language } from "../catalogue/names.ts";
import { randomFrom } from "../catalogue/random.ts";
import { filmById, languageOf, seriesById, type Title, titles } from "../catalogue/titles.ts";
import { type Asked, jsonReply, notFound, type Reply, textReply } from "../reply.ts";
import { type PageRating, titlePage } from "./title_page.ts";

/*
 * The sites that the application links titles to. The titles are invented, so on the real ones their ids lead to
 * something else or nowhere.
 */

const reviewNumbers = new Map(titles.map((title) => [`${title.id}${title.kind === "movie" ? 1 : 2}`, title]));
/**
 * The reverse of the map above, keyed by the title object itself, so lookups need the catalogue's
 * own objects.
 */
const reviewNumberOf = new Map([...reviewNumbers].map(([number, title]) => [title, number]));
const reviewNumberProperty = "P480";

/** The critics are a little harder to please. */
function reviewsOf(title: Title): PageRating {
  const random = randomFrom(`reviews ${title.key}`);
  return {
    average: Math.round(title.votes.average * 10 - random.integer(2, 11)) / 10,
    count: random.integer(40, 900),
  };
}

export const pathInTitleDatabase = (title: Title) => `/titles/${title.kind}/${title.id}`;
/**
 * The number is the id with 1 added at its end for a film and 2 for a series, so film 5001 is at
 * "film50011.html".
 */
const inReviews = (title: Title) => `/reviews/es/film${reviewNumberOf.get(title)}.html`;
const inArchive = (title: Title) => `/archive/title/${title.imdbId}/`;

/** The viewer's choice on the page, else the browser's language. */
const languageFor = ({ url, headers }: Asked): Language =>
  languageOf(url.searchParams.get("lang") ?? headers["accept-language"]);

/** "/titles/movie/5001", "/titles/tv/5051". */
export function titleDatabaseReply(asked: Asked): Reply {
  // The expression is open at its end, so text after the number is ignored. A path that does not
  // match leaves the id NaN, which finds nothing.
  const [, kind, id] = /^\/titles\/(movie|tv)\/(\d+)/.exec(asked.url.pathname) ?? [];
  const title = (kind === "movie" ? filmById : seriesById).get(Number(id));
  if (!title) return notFound;
  const site = { name: "Lumora Títulos", rating: title.votes, pathOf: pathInTitleDatabase };
  return textReply(titlePage(title, languageFor(asked), site), "text/html");
}

/** "/reviews/es/film50011.html". */
export function reviewSiteReply(asked: Asked): Reply {
  const title = reviewNumbers.get(/^\/reviews\/es\/film(\d+)\.html$/.exec(asked.url.pathname)?.[1] ?? "");
  if (!title) return notFound;
  const site = { name: "Lumora Crítica", rating: reviewsOf(title), pathOf: inReviews };
  return textReply(titlePage(title, languageFor(asked), site), "text/html");
}

/** "/archive/title/tt99035007/". */
export function archiveReply(asked: Asked): Reply {
  const id = /^\/archive\/title\/(tt\d+)\/?$/.exec(asked.url.pathname)?.[1];
  const title = titles.find(({ imdbId }) => imdbId === id);
  if (!title) return notFound;
  const site = { name: "Lumora Archivo", rating: title.votes, pathOf: inArchive };
  return textReply(titlePage(title, languageFor(asked), site), "text/html");
}

/** "/facts/w/api.php?action=wbgetclaims&entity=Q…": which number a title has on the review site. */
export function factsReply({ url }: Asked): Reply {
  const title = titles.find(({ wikidataId }) => wikidataId === url.searchParams.get("entity"));
  const claim = { mainsnak: { datavalue: { value: title && reviewNumberOf.get(title) } } };
  // An entity that no title has gets an empty set of claims, not a not-found reply.
  return jsonReply({ claims: title ? { [reviewNumberProperty]: [claim] } : {} });
}
