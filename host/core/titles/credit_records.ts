import type {
  Cast,
  CreatedBy,
  Department,
  Episode,
  ReleaseDateElement,
  ResultTrailer,
  Team,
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
  return Object.hasOwn(departments, name) ? departments[name]! : "unknown";
}

export function teamOf(id: number, credits: Fields): Team {
  const known = ({ id: person }: Cast) => person > 0;
  return { id, cast: listOf(credits.cast, castOf).filter(known), crew: listOf(credits.crew, castOf).filter(known) };
}

function castOf(person: Fields): Cast {
  // A series lists every role and job that a person had in it.
  const joined = (list: unknown, name: string) =>
    [...new Set(listOf(list, (entry) => text(entry[name])))].filter((entry) => entry !== null).join(", ") || null;
  return {
    unread1: person.adult === true,
    unread2: small(person.gender) ?? 0,
    id: whole(person.id) ?? 0,
    knownForDepartment: departmentOf(person.known_for_department),
    name: text(person.name) ?? "",
    unread6: text(person.original_name) ?? "",
    popularity: decimal(person.popularity) ?? 0,
    profilePath: text(person.profile_path),
    unread9: whole(person.cast_id),
    character: text(person.character) ?? joined(person.roles, "character"),
    unread11: text(person.credit_id) ?? "",
    unread12: small(person.order),
    unread13: departmentOf(person.department),
    job: text(person.job) ?? joined(person.jobs, "job"),
  };
}

export function creatorOf(person: Fields): CreatedBy {
  return {
    unread1: whole(person.id) ?? 0,
    unread2: text(person.credit_id) ?? "",
    unread3: text(person.name) ?? "",
    unread4: small(person.gender),
    unread5: text(person.profile_path),
  };
}

export function episodeOf(value: unknown): Episode | null {
  const episode = fieldsOf(value);
  const episodeNumber = small(episode.episode_number);
  if (episodeNumber === null) return null;
  return {
    unread1: whole(episode.id) ?? 0,
    unread2: text(episode.name),
    unread3: text(episode.overview),
    unread4: decimal(episode.vote_average),
    unread5: small(episode.vote_count),
    airDate: text(episode.air_date),
    episodeNumber,
    unread8: text(episode.production_code),
    unread9: small(episode.runtime),
    seasonNumber: small(episode.season_number),
    unread11: small(episode.show_id),
    unread12: text(episode.still_path),
    unread13: null,
    unread14: null,
    unread15: null,
  };
}

/** Only videos of the site that the application plays trailers from; trailers before clips and interviews. */
export function trailersOf(videos: Fields): ResultTrailer[] {
  const found = listOf(videos.results, (video) => video).filter(
    ({ site, key }) => site === "YouTube" && text(key) !== null,
  );
  const rank = ({ type }: Fields) => (type === "Trailer" ? 0 : type === "Teaser" ? 1 : 2);
  return found
    .sort((a, b) => rank(a) - rank(b))
    .map((video) => ({
      unread1: text(video.iso_639_1),
      unread2: text(video.iso_3166_1),
      name: text(video.name),
      key: text(video.key),
      unread5: text(video.site),
      unread6: small(video.size),
      unread7: text(video.type),
      unread8: video.official === true,
      unread9: text(video.published_at),
      unread10: text(video.id),
    }));
}

export function releaseDatesOf(releases: Fields): ReleaseDateElement[] {
  return listOf(releases.results, (country) =>
    listOf(country.release_dates, (release) => ({
      country: text(country.iso_3166_1),
      unread2: text(release.certification),
      unread3: text(release.iso_639_1),
      note: text(release.note),
      releaseDate: text(release.release_date),
      type: small(release.type),
    })),
  ).flat();
}
