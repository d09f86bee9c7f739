/*
 * Builds the application's Item from one TMDB record. Films and series take the same way: where
 * they name a thing differently, as with title and name, the film's field is tried first and the
 * series' field after it. Credits, episodes, videos and release dates are left to
 * credit_records.ts, while the shorter lists are converted in place. The id and the type come from
 * the caller, not from the record.
 */
import { Item, type MediaType, type Network } from "../../../src/shared/messages/index.ts";
import { decimal, type Fields, fieldsOf, listOf, small, text, texts, whole } from "../tmdb/fields.ts";
import { creatorOf, episodeOf, releaseDatesOf, teamOf, trailersOf } from "./credit_records.ts";

/** The details of a film or a series, asked for with everything that can be appended to them. */
export function itemOf(id: number, type: MediaType, details: Fields): Item {
  // Parts that a record may lack are opened with fieldsOf first, so that the reads below find no
  // value instead of throwing. A film, for instance, has no last episode.
  const externalIds = fieldsOf(details.external_ids);
  const collection = fieldsOf(details.belongs_to_collection);
  // The id at the top of the record wins over the one among the external ids. The item and its
  // externalIds both get this value, so they can't differ.
  const imdbId = text(details.imdb_id) ?? text(externalIds.imdb_id);
  const lastEpisode = fieldsOf(details.last_episode_to_air);
  // Only the first length counts: [45, 60] gives 45. It is the second choice for runtime, after
  // the record's own and before that of the last episode.
  const episodeMinutes = Array.isArray(details.episode_run_time) ? details.episode_run_time[0] : null;
  // The reader has to suit the field: a revenue of 9,000,000,000 passes through whole, but a
  // budget of 5,000,000,000 is too much for small and becomes null. A collection without a
  // readable id is left out entirely.
  return Item.make({
    id,
    type,
    title: text(details.title) ?? text(details.name),
    originalTitle: text(details.original_title) ?? text(details.original_name),
    posterPath: text(details.poster_path),
    backdropPath: text(details.backdrop_path),
    releaseDate: text(details.release_date),
    firstAirDate: text(details.first_air_date),
    lastAirDate: text(details.last_air_date),
    originCountries: texts(details.origin_country),
    revenue: whole(details.revenue),
    budget: small(details.budget),
    runtime: small(details.runtime) ?? small(episodeMinutes) ?? small(lastEpisode.runtime),
    imdbId,
    genres: listOf(details.genres, (genre) => ({ id: small(genre.id) ?? 0, name: text(genre.name) ?? "" })),
    numberOfEpisodes: small(details.number_of_episodes),
    numberOfSeasons: small(details.number_of_seasons),
    originalLanguage: text(details.original_language),
    overview: text(details.overview),
    status: text(details.status),
    tagline: text(details.tagline),
    voteAverage: decimal(details.vote_average),
    voteCount: small(details.vote_count),
    belongsToCollection:
      whole(collection.id) === null
        ? null
        : {
            id: whole(collection.id)!,
            name: text(collection.name) ?? "",
            posterPath: text(collection.poster_path),
            backdropPath: text(collection.backdrop_path),
          },
    releaseDates: releaseDatesOf(fieldsOf(details.release_dates)),
    trailers: { id, results: trailersOf(fieldsOf(details.videos)) },
    team: teamOf(id, creditsOf(details)),
    externalIds: {
      id,
      imdbId,
      tvdbId: whole(externalIds.tvdb_id),
      wikidataId: text(externalIds.wikidata_id),
      facebookId: text(externalIds.facebook_id),
      instagramId: text(externalIds.instagram_id),
      twitterId: text(externalIds.twitter_id),
    },
    createdBy: listOf(details.created_by, creatorOf),
    lastEpisodeToAir: episodeOf(details.last_episode_to_air),
    nextEpisodeToAir: episodeOf(details.next_episode_to_air),
    networks: listOf(details.networks, companyOf),
    productionCompanies: listOf(details.production_companies, companyOf),
    spokenLanguages: listOf(details.spoken_languages, (language) => ({
      englishName: text(language.english_name) ?? "",
      iso6391: text(language.iso_639_1) ?? "",
      name: text(language.name) ?? "",
    })),
    productionCountries: listOf(details.production_countries, (country) => ({
      iso31661: text(country.iso_3166_1) ?? "",
      name: text(country.name) ?? "",
    })),
    seasons: listOf(details.seasons, (season) => ({
      id: whole(season.id) ?? 0,
      name: text(season.name) ?? "",
      airDate: text(season.air_date),
      episodeCount: small(season.episode_count),
      overview: text(season.overview),
      posterPath: text(season.poster_path),
      seasonNumber: small(season.season_number),
    })),
  });
}

/** A series' own credits name its latest season only; the aggregate ones everybody. */
function creditsOf(details: Fields): Fields {
  // Films are asked for with plain credits, so they take the second choice. An aggregate record
  // with empty lists still counts as present.
  return fieldsOf(details.aggregate_credits ?? details.credits);
}

/**
 * Serves networks and production companies alike, as both have the same four fields.
 */
function companyOf(company: Fields): Network {
  return {
    id: whole(company.id) ?? 0,
    name: text(company.name) ?? "",
    logoPath: text(company.logo_path),
    originCountry: text(company.origin_country),
  };
}
