/*
 * Describes a title in full, with the small records nested in it. `Item` comes last because it is
 * put together from the constants above it and from those of credits.ts. Films and series share
 * it, so only `id` and `type` are required, and a reader has to expect any other field to be
 * absent.
 */
import { bool, float64, int32, int64, list, map, optional, type RecordOf, record, string } from "../wire/index.ts";
import { CreatedBy, Episode, ReleaseDateElement, Team, Trailer } from "./credits.ts";
import { MediaType } from "./media_type.ts";

// Fields called `unread…` have a place on the wire only: nobody fills or reads them.

export const ExtIds = record("ExtIds", {
  id: int64,
  imdbId: optional(string),
  tvdbId: optional(int64),
  wikidataId: optional(string),
  facebookId: optional(string),
  instagramId: optional(string),
  twitterId: optional(string),
});
/**
 * `Item` has an `imdbId` of its own beside the one in here, and either can be absent without the
 * other.
 */
export type ExtIds = RecordOf<typeof ExtIds>;

export const BelongsToCollection = record("BelongsToCollection", {
  id: int64,
  name: string,
  posterPath: optional(string),
  backdropPath: optional(string),
});
export type BelongsToCollection = RecordOf<typeof BelongsToCollection>;

/**
 * `Item` lists these records, while `ItemBox` has one text of names separated by commas, so going
 * from the first to the second loses the ids.
 */
export const Genre = record("Genre", { id: int32, name: string });
export type Genre = RecordOf<typeof Genre>;

/**
 * `Item` uses this record for `networks` and for `productionCompanies` alike, so a change to it
 * alters both lists.
 */
export const Network = record("Network", {
  id: int64,
  name: string,
  logoPath: optional(string),
  originCountry: optional(string),
});
export type Network = RecordOf<typeof Network>;

export const ProductionCountry = record("ProductionCountry", { iso31661: string, name: string });
export type ProductionCountry = RecordOf<typeof ProductionCountry>;

/**
 * `originalLanguage` in `Item` is a bare string; only the spoken languages bring names along.
 */
export const SpokenLanguage = record("SpokenLanguage", { englishName: string, iso6391: string, name: string });
export type SpokenLanguage = RecordOf<typeof SpokenLanguage>;

/**
 * A summary without the episodes themselves: those are listed in `SeasonDetailsModel`, and
 * `episodeCount` may be absent.
 */
export const Season = record("Season", {
  id: int64,
  name: string,
  airDate: optional(string),
  episodeCount: optional(int32),
  overview: optional(string),
  posterPath: optional(string),
  seasonNumber: optional(int32),
});
export type Season = RecordOf<typeof Season>;

/** A title's full details, films and series in one record. */
export const Item = record("Item", {
  /** TMDB id; -1 when built from an entry without one. */
  id: int64,
  title: optional(string),
  type: MediaType,
  posterPath: optional(string),
  originalTitle: optional(string),
  releaseDate: optional(string),
  lastAirDate: optional(string),
  firstAirDate: optional(string),
  backdropPath: optional(string),
  originCountries: optional(list(string)),
  /** Dollars. */
  revenue: optional(int64),
  /** Minutes. */
  runtime: optional(int32),
  imdbId: optional(string),
  unread14: optional(bool),
  unread15: optional(list(int32)),
  genres: optional(list(Genre)),
  unread17: optional(string),
  unread18: optional(bool),
  unread19: optional(list(string)),
  numberOfEpisodes: optional(int32),
  numberOfSeasons: optional(int32),
  originalLanguage: optional(string),
  overview: optional(string),
  unread24: optional(float64),
  status: optional(string),
  tagline: optional(string),
  unread27: optional(string),
  voteAverage: optional(float64),
  voteCount: optional(int32),
  /** Dollars. */
  budget: optional(int32),
  unread31: optional(bool),
  unread32: optional(bool),
  belongsToCollection: optional(BelongsToCollection),
  releaseDates: optional(list(ReleaseDateElement)),
  trailers: optional(Trailer),
  team: optional(Team),
  unread37: optional(map(optional(string))),
  externalIds: optional(ExtIds),
  createdBy: optional(list(CreatedBy)),
  lastEpisodeToAir: optional(Episode),
  nextEpisodeToAir: optional(Episode),
  networks: optional(list(Network)),
  spokenLanguages: optional(list(SpokenLanguage)),
  productionCountries: optional(list(ProductionCountry)),
  productionCompanies: optional(list(Network)),
  seasons: optional(list(Season)),
  idProvPairsSlug: optional(string),
  unread48: optional(int64),
});
/**
 * `id` is always present, so a missing TMDB id has to be tested for as -1, not as undefined.
 */
export type Item = RecordOf<typeof Item>;
