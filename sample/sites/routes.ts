/*
 * Plays the made-up sites over HTTP, turning a path and query into JSON read from the catalogue. A
 * request first finds its site, may be redirected to a web page, then waits, is counted and may be
 * failed, and only after that reaches the switch that gathers the data. That switch returns plain
 * data, or null for something that does not exist, which becomes the not-found reply at the end.
 * The counter and the pause generator live as long as the process and are shared by its requests,
 * so whether an answer fails depends on those before it.
 */
import { setTimeout as wait } from "node:timers/promises";
import { genreNames, type Language, textOf } from "../catalogue/names.ts";
import { randomFrom } from "../catalogue/random.ts";
import { collections, languageOf, searchTitles, similarTo, type Title } from "../catalogue/titles.ts";
import { type Asked, jsonReply, notFound, type Reply, textReply } from "../reply.ts";
import { pathInTitleDatabase } from "../title_sites/routes.ts";
import { cardOf, episodeCard, factsOf } from "./cards.ts";
import { episodesInStretch, stretchesOf } from "./season_labels.ts";
import { type Site, siteById } from "./site_list.ts";
import { firstMediaOf, sourcesOf, streamOf } from "./sources.ts";

const pageSize = 24;
/** Searching for one of these on the unreliable site gives a page instead of data. */
const nonsenseWords = ["tormenta", "storm"];

/**
 * Counted answers by site id. The counts are never reset, so failures keep their rhythm across
 * visitors.
 */
const answered = new Map<string, number>();
const pauses = randomFrom("pauses");

/**
 * Answers "/sites/<id>/…" as that site would: slow sites take their time, unreliable ones fail now and then. Browsers get
 * a title's page. `expectMedia` hears what the visitor is likely to play soon.
 */
export async function siteReply({ url, headers }: Asked, expectMedia: (path: string) => void): Promise<Reply> {
  // "/sites/bruma/titles/x" splits into "", "sites", "bruma", "titles", "x", which leaves id
  // "bruma" and path ["titles", "x"]. Decoding comes after splitting, so an encoded slash stays
  // inside its own part.
  const [, , id = "", ...path] = url.pathname.split("/").map(decodeURIComponent);
  const site = siteById.get(id);
  if (!site) return notFound;
  const title = path[0] === "titles" ? site.titles.find((one) => one.slug === path[1]) : undefined;
  // This stands before the wait and the counter, so a browser is redirected at once and does not
  // use up a turn in the failure rhythm.
  if (title && headers.accept?.includes("text/html")) {
    return { status: 302, type: "text/plain", body: "", headers: { location: pathInTitleDatabase(title) } };
  }
  await wait(pauses.between(...site.delay));
  // Nothing is awaited between reading and storing the count, so requests whose waits overlap
  // cannot take the same number.
  const count = (answered.get(id) ?? 0) + 1;
  answered.set(id, count);
  // With failsEvery 5, the 5th, 10th and 15th counted answers get the 503. The count has moved on
  // by then, so a retry straight afterwards passes this check.
  if (site.failsEvery > 0 && count % site.failsEvery === 0) return textReply("Service unavailable", "text/plain", 503);
  const query = url.searchParams;
  if (site.failsEvery > 0 && nonsenseWords.includes(query.get("q")?.trim().toLowerCase() ?? "")) {
    return textReply("<!doctype html><title>Oops</title><p>undefined is not a catalogue", "text/html");
  }
  // The site's own language counts only when "lang" is absent.
  const language = languageOf(query.get("lang") ?? site.language);
  const found = dataAt(site, path, query, language, url.origin);
  // Only the title's own address has two parts, so asking for its sources or episodes announces no
  // media.
  const first = title && path.length === 2 ? firstMediaOf(site, title, language) : null;
  if (first) expectMedia(first);
  // Only null means not found. An empty list still goes out as JSON.
  return found === null ? notFound : jsonReply(found);
}

function dataAt(site: Site, path: string[], query: URLSearchParams, language: Language, origin: string): unknown {
  const cards = (titles: Title[]) => titles.map((title) => cardOf(title, site, language));
  switch (path[0]) {
    case "shelves":
      return shelvesOf(site, language).map((shelf) => ({ ...shelf, titles: cards(shelf.titles) }));
    case "genres": {
      // Offers just the genres that occur on this site, in the order in which its titles first
      // mention them.
      const known = new Set(site.titles.flatMap((one) => one.genres));
      return [...known].map((genre) => ({ id: genre, name: textOf(genreNames[genre]!)[language] }));
    }
    case "list":
      return cards(listed(site, query));
    case "search":
      // The search covers the whole catalogue, so hits that this site does not offer are dropped
      // afterwards.
      return cards(searchTitles(query.get("q") ?? "").filter((one) => site.titles.includes(one)));
    case "popular":
      return site.titles
        .toSorted((a, b) => b.popularity - a.popularity)
        .slice(0, 10)
        .map((one) => one.title[language]);
    case "known":
      return cards(knownAs(site, query));
    case "similar": {
      // The site's selection is applied after the 18 are asked for, so a small site may show far
      // fewer.
      const similar = knownAs(site, query).flatMap((one) => similarTo(one, 18));
      return cards(similar.filter((one) => site.titles.includes(one)));
    }
    case "collections":
      return cards(collections.find((one) => one.id === Number(path[1]))?.films ?? []);
    case "streams":
      return streamOf(path[1] ?? "", origin);
    case "titles": {
      const title = site.titles.find((one) => one.slug === path[1]);
      if (!title) return null;
      if (path[2] === "sources") {
        // Both stay as text or null, because they become part of the seed that decides the
        // sources.
        const episode = { season: query.get("season"), episode: query.get("episode") };
        return sourcesOf(site, title, episode, language, origin);
      }
      if (path[2] === "episodes") {
        if (title.kind !== "tv") return null;
        // The index is a position in the "seasons" labels of the title's answer, as both come from
        // stretchesOf. A missing index turns into 0, the first stretch; one beyond the end gives
        // an empty list.
        return episodesInStretch(title, Number(query.get("index"))).map((episode) =>
          episodeCard(title, episode, language),
        );
      }
      return {
        ...cardOf(title, site, language),
        facts: factsOf(title, language),
        seasons: title.kind === "tv" ? stretchesOf(title).map((stretch) => stretch.label) : [],
      };
    }
    default:
      return null;
  }
}

/** The title, if any, behind the TMDB id and kind of a query. */
function knownAs(site: Site, query: URLSearchParams): Title[] {
  return site.titles.filter((one) => one.id === Number(query.get("tmdb")) && one.kind === query.get("kind"));
}

/**
 * "genre" holds a word to show in the visitor's language, not an id.
 */
type Shelf = { name: string; note?: string; badge?: string; kind?: "movie" | "tv"; genre?: string; titles: Title[] };

function shelvesOf(site: Site, language: Language): Shelf[] {
  const say = (es: string, en: string) => ({ es, en })[language];
  // A sorted copy is needed: one site holds the catalogue's own array, and sorting in place would
  // reorder it for other users.
  const best = site.titles.toSorted((a, b) => b.popularity - a.popularity);
  // Equal years give 0, and popularity then decides.
  const newest = site.titles.toSorted((a, b) => b.year - a.year || b.popularity - a.popularity);
  const ofGenre = (...genres: number[]) => best.filter((title) => title.genres.some((genre) => genres.includes(genre)));
  const genre = (id: number) => textOf(genreNames[id]!)[language];
  const shelves: Shelf[] = [
    { name: say("Tendencias", "Trending"), badge: "Top 10", titles: best.slice(0, 10) },
    {
      name: say("Recién llegadas", "Just arrived"),
      note: say("Lo último del catálogo", "The latest in the catalogue"),
      genre: say("Estrenos", "New releases"),
      titles: newest.slice(0, 18),
    },
    {
      name: say("Series para empezar hoy", "Series to start tonight"),
      kind: "tv",
      genre: genre(18),
      titles: best.filter((title) => title.kind === "tv"),
    },
    { name: say("Noches de misterio", "Nights of mystery"), genre: genre(9648), titles: ofGenre(9648) },
    { name: say("Para ver en familia", "For the whole family"), genre: genre(10751), titles: ofGenre(10751) },
    { name: say("Otros mundos", "Other worlds"), genre: genre(878), titles: ofGenre(878, 14) },
    { name: say("Para reír a gusto", "For a good laugh"), genre: genre(35), titles: ofGenre(35) },
  ];
  // Shelves are cut to 20 titles, and those with two or fewer disappear. The torrent site has
  // films only, so its shelf of series is left out.
  return shelves
    .map((shelf) => ({ ...shelf, titles: shelf.titles.slice(0, 20) }))
    .filter((shelf) => shelf.titles.length > 2);
}

/** The titles that a query asks for: "kind", "genre" (id or name), "category", "from", "to", "sort", "page". */
function listed(site: Site, query: URLSearchParams): Title[] {
  const genre = query.get("genre")?.toLowerCase();
  // A missing category becomes 0, which the filter below takes as no restriction.
  const category = Number(query.get("category"));
  const from = Number(query.get("from") ?? 0);
  const to = Number(query.get("to") ?? 9999);
  // Missing, zero, negative and non-numeric pages all become 1. Page 2 then covers positions 24 to
  // 47.
  const page = Math.max(1, Number(query.get("page")) || 1);
  // Accepts the id as text or one whole name among those divided by " | ", ignoring case. It is
  // called only when a genre was asked for.
  const ofGenre = (title: Title) =>
    title.genres.some((id) => String(id) === genre || genreNames[id]!.toLowerCase().split(" | ").includes(genre!));
  return site.titles
    .filter((title) => !query.get("kind") || title.kind === query.get("kind"))
    .filter((title) => !genre || ofGenre(title))
    .filter((title) => !category || title.categories.includes(category))
    .filter((title) => title.year >= from && title.year <= to)
    .toSorted((a, b) => (query.get("sort") === "new" ? b.year - a.year : 0) || b.popularity - a.popularity)
    .slice((page - 1) * pageSize, page * pageSize);
}
