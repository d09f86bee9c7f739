/*
 * Turns the credits, episodes, videos and release dates of a TMDB record into the application's
 * message types. Values pass through the readers of fields.ts, and where a message needs a value,
 * an unreadable one becomes 0 or an empty string instead of null. Cast and crew share one
 * conversion, which also merges the several roles or jobs that a series lists for a person.
 */
import {
  type Cast,
  type CreatedBy,
  type Department,
  Episode,
  type ReleaseDateElement,
  type ResultTrailer,
  type Team,
} from "../../../src/shared/messages/index.ts";
import { decimal, type Fields, fieldsOf, listOf, small, text, whole } from "../tmdb/fields.ts";

const departments: Readonly<Record<string, Department>> = {
  Acting: "acting",
  Sound: "sound",
  Production: "production",
  Writing: "writing",
  Camera: "camera",
  Art: "art",
  "Costume & Make-Up": "costumeMakeUp",
  Directing: "directing",
  "Visual Effects": "visualEffects",
  Crew: "crew",
  Editing: "editing",
};

function departmentOf(value: unknown): Department | null {
  const name = text(value);
  if (name === null) return null;
  // hasOwn keeps a name such as "constructor" from finding what every object inherits. A name
  // outside the table gives "unknown", a missing one null.
  return Object.hasOwn(departments, name) ? departments[name]! : "unknown";
}

/**
 * A person whose id can't be read leaves castOf with id 0, and the filter drops such entries. The
 * team's own id is the title's, given by the caller.
 */
export function teamOf(id: number, credits: Fields): Team {
  const known = ({ id: person }: Cast) => person > 0;
  return { id, cast: listOf(credits.cast, castOf).filter(known), crew: listOf(credits.crew, castOf).filter(known) };
}

/**
 * A single character or job wins over the list. In the list, equal names count once: the roles A,
 * B and A give "A, B", and a list without names gives null, not an empty string.
 */
function castOf(person: Fields): Cast {
  // A series lists every role and job that a person had in it.
  const joined = (list: unknown, name: string) =>
    [...new Set(listOf(list, (entry) => text(entry[name])))].filter((entry) => entry !== null).join(", ") || null;
  return {
    adult: person.adult === true,
    gender: small(person.gender) ?? 0,
    id: whole(person.id) ?? 0,
    knownForDepartment: departmentOf(person.known_for_department),
    name: text(person.name) ?? "",
    originalName: text(person.original_name) ?? "",
    popularity: decimal(person.popularity) ?? 0,
    profilePath: text(person.profile_path),
    castId: whole(person.cast_id),
    character: text(person.character) ?? joined(person.roles, "character"),
    creditId: text(person.credit_id) ?? "",
    order: small(person.order),
    department: departmentOf(person.department),
    job: text(person.job) ?? joined(person.jobs, "job"),
  };
}

export function creatorOf(person: Fields): CreatedBy {
  return {
    id: whole(person.id) ?? 0,
    creditId: text(person.credit_id) ?? "",
    name: text(person.name) ?? "",
    gender: small(person.gender),
    profilePath: text(person.profile_path),
  };
}

/**
 * The episode number decides whether there is an episode at all. A series without a next episode
 * thus gets null, not a record of empty fields.
 */
export function episodeOf(value: unknown): Episode | null {
  const episode = fieldsOf(value);
  const episodeNumber = small(episode.episode_number);
  if (episodeNumber === null) return null;
  return Episode.make({
    id: whole(episode.id) ?? 0,
    name: text(episode.name),
    overview: text(episode.overview),
    voteAverage: decimal(episode.vote_average),
    voteCount: small(episode.vote_count),
    airDate: text(episode.air_date),
    episodeNumber,
    productionCode: text(episode.production_code),
    runtime: small(episode.runtime),
    seasonNumber: small(episode.season_number),
    showId: small(episode.show_id),
    stillPath: text(episode.still_path),
  });
}

/** Only videos of the site that the application plays trailers from; trailers before clips and interviews. */
export function trailersOf(videos: Fields): ResultTrailer[] {
  const found = listOf(videos.results, (video) => video).filter(
    ({ site, key }) => site === "YouTube" && text(key) !== null,
  );
  // The sort is stable, so videos of one rank keep the service's order: clip, teaser, trailer 1,
  // trailer 2 become trailer 1, trailer 2, teaser, clip.
  const rank = ({ type }: Fields) => (type === "Trailer" ? 0 : type === "Teaser" ? 1 : 2);
  return found
    .sort((a, b) => rank(a) - rank(b))
    .map((video) => ({
      language: text(video.iso_639_1),
      country: text(video.iso_3166_1),
      name: text(video.name),
      key: text(video.key),
      site: text(video.site),
      size: small(video.size),
      type: text(video.type),
      official: video.official === true,
      publishedAt: text(video.published_at),
      id: text(video.id),
    }));
}

/**
 * Makes one flat list and repeats the country on each release: two releases in one country and one
 * in another give three entries.
 */
export function releaseDatesOf(releases: Fields): ReleaseDateElement[] {
  return listOf(releases.results, (country) =>
    listOf(country.release_dates, (release) => ({
      country: text(country.iso_3166_1),
      certification: text(release.certification),
      language: text(release.iso_639_1),
      note: text(release.note),
      releaseDate: text(release.release_date),
      type: small(release.type),
    })),
  ).flat();
}
