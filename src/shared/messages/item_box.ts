import { float64, int32, int64, map, optional, type RecordOf, record, string } from "../wire/index.ts";
import { MediaType } from "./media_type.ts";

/** A catalogue entry: a film, a series or an episode, as every screen, list and store names it. */
export const ItemBox = record("ItemBox", {
  /** On its catalogue site; an episode's ends in a dash, the season, the letter x and the episode. */
  id: string,
  title: string,
  type: MediaType,
  /** Milliseconds since the epoch. */
  updatedAt: int64,
  overview: optional(string),
  /** Whole address, used when `posterPath` is absent. */
  imageUrl: optional(string),
  idTmdb: optional(int64),
  year: optional(int32),
  /** Names separated by commas. */
  genres: optional(string),
  posterPath: optional(string),
  /** 0 to 10. */
  voteAverage: optional(float64),
  /** Year-month-day. */
  releaseDate: optional(string),
  originalTitle: optional(string),
  backdropPath: optional(string),
  /** JSON text of an object: site id to this title's reference on that site; "{}" when there are none. */
  idProvPairsSlug: string,
  idSite: optional(string),
  season: optional(int32),
  episode: optional(int32),
  /** Extra labelled information of the site. */
  dataInfoExtra: optional(map(string)),
  dataExtra: optional(map(string)),
  /** Request headers for loading `imageUrl`. */
  headersImg: optional(map(string)),
  dataIntExtra: optional(map(int64)),
  optionsMovieEnc: optional(string),
  lastUpdateEpisode: optional(string),
});
export type ItemBox = RecordOf<typeof ItemBox>;
