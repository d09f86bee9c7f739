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

// Fields called `unread…` are carried and never read.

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
export type Department = ValueOf<typeof Department>;

/** One person in a title's credits, of the cast or of the crew. */
export const Cast = record("Cast", {
  unread1: bool,
  unread2: int32,
  id: int64,
  knownForDepartment: optional(Department),
  name: string,
  unread6: string,
  popularity: float64,
  profilePath: optional(string),
  unread9: optional(int64),
  character: optional(string),
  unread11: string,
  unread12: optional(int32),
  unread13: optional(Department),
  job: optional(string),
});
export type Cast = RecordOf<typeof Cast>;

export const Team = record("Team", { id: int64, cast: list(Cast), crew: list(Cast) });
export type Team = RecordOf<typeof Team>;

export const CreatedBy = record("CreatedBy", {
  unread1: int64,
  unread2: string,
  unread3: string,
  unread4: optional(int32),
  unread5: optional(string),
});
export type CreatedBy = RecordOf<typeof CreatedBy>;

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

export const Episode = record("Episode", {
  unread1: int64,
  unread2: optional(string),
  unread3: optional(string),
  unread4: optional(float64),
  unread5: optional(int32),
  airDate: optional(string),
  episodeNumber: int32,
  unread8: optional(string),
  unread9: optional(int32),
  seasonNumber: optional(int32),
  unread11: optional(int32),
  unread12: optional(string),
  unread13: optional(string),
  unread14: optional(list(Crew)),
  unread15: optional(list(Crew)),
});
export type Episode = RecordOf<typeof Episode>;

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

export const People = record("People", {
  unread1: bool,
  alsoKnownAs: list(string),
  biography: optional(string),
  birthday: optional(string),
  deathday: optional(string),
  /** 1 female, 2 male, 3 non-binary. */
  gender: optional(int32),
  unread7: optional(int32),
  unread8: optional(string),
  unread9: optional(string),
  unread10: string,
  placeOfBirth: optional(string),
  knownForDepartment: optional(string),
  unread13: optional(float64),
  profilePath: optional(string),
});
export type People = RecordOf<typeof People>;

export const ReviewSite = enumeration("ReviewSite", ["tmdb", "rotten", "filmaffinity", "trakt", "imdb"]);
export type ReviewSite = ValueOf<typeof ReviewSite>;

export const Rating = record("Rating", {
  site: ReviewSite,
  /** 0 to 10. */
  score: float64,
  votes: int32,
  url: optional(string),
});
export type Rating = RecordOf<typeof Rating>;

export const ResultTrailer = record("ResultTrailer", {
  unread1: optional(string),
  unread2: optional(string),
  name: optional(string),
  /** Of the video on the video site. */
  key: optional(string),
  unread5: optional(string),
  unread6: optional(int32),
  unread7: optional(string),
  unread8: optional(bool),
  unread9: optional(string),
  unread10: optional(string),
});
export type ResultTrailer = RecordOf<typeof ResultTrailer>;

export const Trailer = record("Trailer", { id: int64, results: list(ResultTrailer) });
export type Trailer = RecordOf<typeof Trailer>;

export const ReleaseDateElement = record("ReleaseDateElement", {
  country: optional(string),
  unread2: optional(string),
  unread3: optional(string),
  note: optional(string),
  releaseDate: optional(string),
  /** 1 premiere, 2 limited theatrical, 3 theatrical, 4 digital, 5 physical, 6 TV. */
  type: optional(int32),
});
export type ReleaseDateElement = RecordOf<typeof ReleaseDateElement>;
