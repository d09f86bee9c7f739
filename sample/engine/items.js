/*
 * Turns the cards that a site sends into items for the application, and reads a title's places
 * back out of such an item. `idProvPairsSlug` ties both ways together: itemOf writes site ids with
 * slugs, its own site first, and placesOf reads them in that order, on which callers rely when
 * they pick a place by index.
 */
import { worldUrl } from "./world.js";

/**
 * The suffix keeps a film and a series with the same slug on one site apart.
 */
export function itemOf(card, site) {
  return {
    id: card.kind === "tv" ? `${site}-${card.slug}-series` : `${site}-${card.slug}`,
    title: card.name,
    type: card.kind,
    overview: card.summary,
    imageUrl: `${worldUrl}/t/p/w500${card.poster}`,
    idTmdb: card.tmdb,
    idImdb: card.imdb,
    year: card.year,
    genres: card.genreNames.join(", "),
    posterPath: card.poster,
    backdropPath: card.backdrop,
    logoPath: card.logo,
    voteAverage: card.rating,
    releaseDate: card.released,
    updatedAt: `${card.released}T00:00:00Z`,
    originalTitle: card.original,
    idSite: site,
    idProvPairsSlug: Object.fromEntries([site, ...card.alsoOn].map((id) => [id, card.slug])),
    genresTmdb: card.genres,
    categoryIds: card.categories,
    directorTmdbIds: card.directors.map(([id]) => id),
    directorNames: card.directors.map(([, name]) => name),
    originalLanguage: card.language,
    originCountries: [card.country],
  };
}

/** Where a title stands on its sites, in order: [site id, the title's name there]. */
export function placesOf(item) {
  // Accepts the pairs as an object or as JSON text, the form in which the application returns
  // them; a missing value gives an empty list.
  const pairs = typeof item.idProvPairsSlug === "string" ? JSON.parse(item.idProvPairsSlug) : item.idProvPairsSlug;
  // An episode's way back to its series leaves a whole address here; its last part is the name.
  return Object.entries(pairs ?? {}).map(([site, place]) => [site, String(place).split("/").filter(Boolean).pop()]);
}

/**
 * For a series item with the id `a-series`, episode 51 of season 1 gets `a-series-1x51`.
 */
export function episodeOf(card, seriesItem, site, slug) {
  // When `seriesItem` is itself an episode, its own title isn't the series' name, so the name it
  // carries goes first.
  const title = seriesItem.dataExtra?.seriesTitle ?? seriesItem.title;
  return {
    id: `${seriesItem.id}-${card.season}x${card.number}`,
    title: card.name,
    type: "episode",
    overview: card.summary,
    imageUrl: `${worldUrl}/t/p/w500${card.still}`,
    idTmdb: seriesItem.idTmdb,
    posterPath: seriesItem.posterPath,
    backdropPath: card.still,
    voteAverage: card.rating,
    releaseDate: card.aired,
    year: Number(card.aired.slice(0, 4)),
    genres: seriesItem.genres,
    season: card.season,
    episode: card.number,
    idSite: site,
    idProvPairsSlug: Object.fromEntries(placesOf(seriesItem)),
    dataExtra: { detailsUrl: `${worldUrl}/sites/${site}/titles/${slug}`, seriesTitle: title },
  };
}
