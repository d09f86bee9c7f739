/*
 * Answers film, series, person, collection, search and genre requests in the shape of the TMDB
 * service. After the check for a key, the path is cut into parts and passed to a switch that
 * returns a record or null, and null becomes the 404 in the service's own error form. Titles and
 * people can have further records, asked for either by a longer path or through
 * "append_to_response". Both ways use the same tables, but an unknown name is an error in a path
 * and is ignored when appended.
 */
import type { Language } from "../catalogue/names.ts";
import { people, personById } from "../catalogue/people.ts";
import {
  collections,
  filmById,
  languageOf,
  searchTitles,
  seriesById,
  type Title,
  titles,
} from "../catalogue/titles.ts";
import { type Asked, jsonReply, type Reply } from "../reply.ts";
import { personDetails, personExtras } from "./person_records.ts";
import {
  collectionDetails,
  filmDetails,
  genreRecord,
  type Json,
  personInCredits,
  resultPage,
  seasonDetails,
  seriesDetails,
  titleExtras,
  titleSummary,
} from "./title_records.ts";

const failure = (status: number, code: number, message: string) =>
  jsonReply({ success: false, status_code: code, status_message: message }, status);

/** Answers "/3/…" in the shape of the TMDB service. Any key is accepted, but there must be one. */
export function tmdbReply({ url, headers }: Asked): Reply {
  // Either a non-empty "api_key" or a Bearer header with something after it will do; the value
  // itself is not compared with anything.
  if (!url.searchParams.get("api_key") && !/^Bearer \S/i.test(headers.authorization ?? "")) {
    return failure(401, 7, "Invalid API key: You must be granted a valid key.");
  }
  const language = languageOf(url.searchParams.get("language"));
  // "/3/tv/5051/season/2" loses "" and "3", leaving "tv", "5051", "season", "2".
  const record = recordAt(url.pathname.split("/").slice(2), url.searchParams, language);
  return record ? jsonReply(record) : failure(404, 34, "The resource you requested could not be found.");
}

function recordAt(path: string[], query: URLSearchParams, language: Language): Json | null {
  const [kind = "", name = "", ...rest] = path;
  // For search and genre the second part is a word, so this is NaN there and goes unused.
  const id = Number(name);
  // Empty names are dropped before the limit, so stray commas do not use up any of the 20.
  const appended = (query.get("append_to_response") ?? "").split(",").filter(Boolean).slice(0, 20);
  switch (kind) {
    case "movie": {
      const film = filmById.get(id);
      return film ? titleRecord(film, rest, appended, language) : null;
    }
    case "tv": {
      const series = seriesById.get(id);
      return series ? titleRecord(series, rest, appended, language) : null;
    }
    case "person": {
      const person = personById.get(id);
      if (!person) return null;
      if (rest.length > 0) {
        // Asking for own keys only keeps inherited names such as "constructor" from being taken
        // for a record.
        const extra = Object.hasOwn(personExtras, rest[0]!) ? personExtras[rest[0]!] : undefined;
        return extra ? { ...extra(person, language), id } : null;
      }
      const extras = appended.filter((one) => Object.hasOwn(personExtras, one));
      return {
        ...personDetails(person, language),
        ...Object.fromEntries(extras.map((one) => [one, personExtras[one]!(person, language)])),
      };
    }
    case "collection": {
      const collection = collections.find((one) => one.id === id);
      return collection ? collectionDetails(collection, language) : null;
    }
    case "search":
      return searchRecord(name, query, language);
    case "genre": {
      if (rest[0] !== "list" || (name !== "movie" && name !== "tv")) return null;
      // Only genres that some title of this kind has are listed, each once.
      const ids = new Set(titles.filter((title) => title.kind === name).flatMap((title) => title.genres));
      return { genres: [...ids].map((genre) => genreRecord(genre, language)) };
    }
    default:
      return null;
  }
}

function titleRecord(title: Title, rest: string[], appended: string[], language: Language): Json | null {
  // Serves the path and the appended names alike, which is why a season is written "season/2" in
  // both. A film has no seasons and gives null.
  const part = (name: string): Json | null => {
    const season = /^season\/(\d+)$/.exec(name);
    if (season) return title.kind === "tv" ? seasonDetails(title, Number(season[1]), language) : null;
    return Object.hasOwn(titleExtras, name) ? titleExtras[name]!(title, language) : null;
  };
  if (rest.length > 0) {
    const own = part(rest.join("/"));
    // The title's id is added to extras but not to a season, whose record would otherwise seem to
    // carry the id of the series.
    return own && (rest[0] === "season" ? own : { id: title.id, ...own });
  }
  // Names that lead to nothing are left out without an error. The others keep the requested name
  // as their key, "season/2" included.
  const parts = appended.map((name) => [name, part(name)] as const).filter(([, own]) => own !== null);
  const details = title.kind === "movie" ? filmDetails(title, language) : seriesDetails(title, language);
  return { ...details, ...Object.fromEntries(parts) };
}

function searchRecord(kind: string, query: URLSearchParams, language: Language): Json | null {
  const text = query.get("query") ?? "";
  const page = Math.max(1, Number(query.get("page")) || 1);
  const found = searchTitles(text)
    .filter((title) => kind === "multi" || title.kind === kind)
    .map((title) => titleSummary(title, language));
  if (kind === "movie" || kind === "tv") return resultPage(found, page);
  if (kind !== "multi" && kind !== "person") return null;
  // Blank text finds no people, because an empty string is contained in every name.
  const wanted = text.trim().toLowerCase();
  const persons = people
    .filter((person) => wanted && person.name.toLowerCase().includes(wanted))
    .map((person) => ({ ...personInCredits(person), media_type: "person" }));
  // Titles and people are joined before the pages are cut, so in a "multi" search people follow
  // after the last title.
  return resultPage(kind === "person" ? persons : [...found, ...persons], page);
}
