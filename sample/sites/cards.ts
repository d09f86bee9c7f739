/*
 * Turns catalogue titles and episodes into the flat records that a site shows, with names,
 * summaries and labels picked for one language. cardOf gives what a list needs, factsOf adds the
 * lines for a title's own page, and episodeCard does the same for one episode; all of them only
 * read the catalogue.
 */
import { backdropPath, logoPath, posterPath, stillPath } from "../art/pictures.ts";
import { countryNames, genreNames, type Language, textOf } from "../catalogue/names.ts";
import { airingOf, type Episode, seasonOf } from "../catalogue/seasons.ts";
import type { Title } from "../catalogue/titles.ts";
import { type Site, sites } from "./site_list.ts";

/** A title as a site lists it. */
export function cardOf(title: Title, site: Site, language: Language) {
  // A series has no release date of its own, so the start of its first season stands for it.
  const released = title.kind === "movie" ? title.released : seasonOf(title, 1).starts;
  // Sites and titles are compared by identity, so both arguments have to be the catalogue's own
  // objects and not copies.
  const others = sites.filter(
    (other) => other !== site && other.catalogType === site.catalogType && other.titles.includes(title),
  );
  return {
    slug: title.slug,
    kind: title.kind,
    name: title.title[language],
    original: title.originalTitle,
    summary: title.overview[language],
    tmdb: title.id,
    imdb: title.imdbId,
    year: title.year,
    released,
    rating: title.votes.average,
    poster: posterPath(title, language),
    backdrop: backdropPath(title),
    logo: logoPath(title, language),
    genres: title.genres,
    genreNames: title.genres.map((genre) => textOf(genreNames[genre]!)[language]),
    categories: title.categories,
    language: title.language,
    country: title.country,
    directors: title.crew.filter((credit) => credit.job === "Director").map(({ person }) => [person.id, person.name]),
    alsoOn: others.map((other) => other.id),
  };
}

/** The facts that a title's own page adds to its card. */
export function factsOf(title: Title, language: Language): Record<string, string> {
  const country = textOf(countryNames[title.country]!)[language];
  // Null for a film, which leaves the line about the latest episode out. For a series at season 2,
  // episode 8 it reads "T2 · E8" in Spanish and "S2 · E8" in English.
  const last = title.kind === "tv" ? airingOf(title).last : null;
  return {
    [{ es: "País", en: "Country" }[language]]: country,
    [{ es: "Duración", en: "Length" }[language]]: `${title.minutes} min`,
    ...(last
      ? {
          [{ es: "Último episodio", en: "Latest episode" }[language]]:
            `${{ es: "T", en: "S" }[language]}${last.season} · E${last.number}`,
        }
      : {}),
  };
}

export function episodeCard(title: Title, episode: Episode, language: Language) {
  return {
    season: episode.season,
    number: episode.number,
    name: episode.title[language],
    summary: episode.overview[language],
    aired: episode.aired,
    rating: episode.votes.average,
    still: stillPath(title, episode.season, episode.number),
  };
}
