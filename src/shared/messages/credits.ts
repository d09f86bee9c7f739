/*
 * Builds the records for people, episodes, ratings, trailers and release dates that larger
 * messages embed. Each schema is a run-time value made with the wire helpers, and nearly all have
 * a type of the same name derived from them, so a field is edited in one place. Small records go
 * into larger ones: `Cast` into `Team`, `Crew` into `Episode`, `Episode` into
 * `SeasonDetailsModel`. They are constants evaluated as the module loads, so a record has to stand
 * above the one that uses it.
 */
import {
  bool,
  enumeration,
  float64,
  int32,
  int64,
  list,
  optional,
  type RecordOf,
  record,
  string,
  type ValueOf,
} from "../wire/index.ts";

// Fields called `unread…` have a place on the wire only: nobody fills or reads them.

export const Department = enumeration("Department", [
  "acting",
  "sound",
  "production",
  "writing",
  "camera",
  "art",
  "costumeMakeUp",
  "directing",
  "visualEffects",
  "crew",
  "editing",
  "unknown",
]);
/**
 * Types and values have separate names in TypeScript, so one import of `Department` brings both
 * the schema and the union of its texts.
 */
export type Department = ValueOf<typeof Department>;

/** One person in a title's credits, of the cast or of the crew. */
export const Cast = record("Cast", {
  adult: bool,
  gender: int32,
  id: int64,
  knownForDepartment: optional(Department),
  name: string,
  originalName: string,
  popularity: float64,
  profilePath: optional(string),
  castId: optional(int64),
  character: optional(string),
  creditId: string,
  order: optional(int32),
  department: optional(Department),
  job: optional(string),
});
export type Cast = RecordOf<typeof Cast>;

/**
 * Both lists hold the same record. What suits only one side, such as `character` or `job`, is
 * optional in `Cast`, so a reader must expect it to be absent.
 */
export const Team = record("Team", { id: int64, cast: list(Cast), crew: list(Cast) });
export type Team = RecordOf<typeof Team>;

/**
 * Unlike in `Cast`, `gender` may be absent here.
 */
export const CreatedBy = record("CreatedBy", {
  id: int64,
  creditId: string,
  name: string,
  gender: optional(int32),
  profilePath: optional(string),
});
export type CreatedBy = RecordOf<typeof CreatedBy>;

/**
 * Placeholders throughout: it serves as the element type of the two unread lists that close
 * `Episode`.
 */
export const Crew = record("Crew", {
  unread1: int64,
  unread2: string,
  unread3: optional(string),
  unread4: optional(string),
  unread5: optional(bool),
  unread6: optional(int32),
  unread7: optional(float64),
  unread8: optional(string),
  unread9: optional(string),
  unread10: optional(int32),
  unread11: optional(string),
});
export type Crew = RecordOf<typeof Crew>;

/**
 * Only `id` and `episodeNumber` are sure to be there. `seasonNumber` and `showId` can be absent,
 * so an episode can't always be placed by its own record.
 */
export const Episode = record("Episode", {
  id: int64,
  name: optional(string),
  overview: optional(string),
  voteAverage: optional(float64),
  voteCount: optional(int32),
  airDate: optional(string),
  episodeNumber: int32,
  productionCode: optional(string),
  runtime: optional(int32),
  seasonNumber: optional(int32),
  showId: optional(int32),
  stillPath: optional(string),
  unread13: optional(string),
  unread14: optional(list(Crew)),
  unread15: optional(list(Crew)),
});
export type Episode = RecordOf<typeof Episode>;

/**
 * `episodes` is the one field to read. The season's own name and dates are in `Season` of item.ts.
 */
export const SeasonDetailsModel = record("SeasonDetailsModel", {
  unread1: optional(int64),
  unread2: optional(string),
  unread3: optional(string),
  unread4: optional(string),
  unread5: optional(string),
  episodes: optional(list(Episode)),
  unread7: optional(int32),
  unread8: optional(float64),
});

/**
 * `knownForDepartment` is free text here, but a `Department` in `Cast`.
 */
export const People = record("People", {
  adult: bool,
  alsoKnownAs: list(string),
  biography: optional(string),
  birthday: optional(string),
  deathday: optional(string),
  /** 1 female, 2 male, 3 non-binary. */
  gender: optional(int32),
  id: optional(int32),
  homepage: optional(string),
  imdbId: optional(string),
  name: string,
  placeOfBirth: optional(string),
  knownForDepartment: optional(string),
  popularity: optional(float64),
  profilePath: optional(string),
});
export type People = RecordOf<typeof People>;

export const ReviewSite = enumeration("ReviewSite", ["tmdb", "rotten", "filmaffinity", "trakt", "imdb"]);
export type ReviewSite = ValueOf<typeof ReviewSite>;

/**
 * A mark out of 100 has to be divided by ten to fit the range of `score`: 87 becomes 8.7.
 */
export const Rating = record("Rating", {
  site: ReviewSite,
  /** 0 to 10. */
  score: float64,
  votes: int32,
  url: optional(string),
});
export type Rating = RecordOf<typeof Rating>;

export const ResultTrailer = record("ResultTrailer", {
  language: optional(string),
  country: optional(string),
  name: optional(string),
  /** Of the video on the video site. */
  key: optional(string),
  site: optional(string),
  size: optional(int32),
  type: optional(string),
  official: optional(bool),
  publishedAt: optional(string),
  id: optional(string),
});
export type ResultTrailer = RecordOf<typeof ResultTrailer>;

/**
 * No trailers is an empty list here, while `Item` may lack the whole record; handle both.
 */
export const Trailer = record("Trailer", { id: int64, results: list(ResultTrailer) });
export type Trailer = RecordOf<typeof Trailer>;

/**
 * One country can occur several times in a list, say with type 3 and again with type 4.
 */
export const ReleaseDateElement = record("ReleaseDateElement", {
  country: optional(string),
  certification: optional(string),
  language: optional(string),
  note: optional(string),
  releaseDate: optional(string),
  /** 1 premiere, 2 limited theatrical, 3 theatrical, 4 digital, 5 physical, 6 TV. */
  type: optional(int32),
});
export type ReleaseDateElement = RecordOf<typeof ReleaseDateElement>;
