/*
 * Turns a person's record, read together with pictures and credits, into the application's forms:
 * a message with the personal details, a JSON text of pictures and a list of titles. For the
 * titles, cast and crew credits are joined, sorted by popularity and reduced to one entry for each
 * id.
 */
import { idWithoutSite } from "../../../src/shared/items/item_keys.ts";
import { ItemBox, type MediaType, type People } from "../../../src/shared/messages/index.ts";
import { decimal, type Fields, fieldsOf, listOf, small, text, texts, whole } from "../tmdb/fields.ts";

export function peopleOf(person: Fields): People {
  return {
    adult: person.adult === true,
    alsoKnownAs: texts(person.also_known_as),
    biography: text(person.biography),
    birthday: text(person.birthday),
    deathday: text(person.deathday),
    gender: small(person.gender),
    id: small(person.id),
    homepage: text(person.homepage),
    imdbId: text(person.imdb_id),
    name: text(person.name) ?? "",
    placeOfBirth: text(person.place_of_birth),
    knownForDepartment: text(person.known_for_department),
    popularity: decimal(person.popularity),
    profilePath: text(person.profile_path),
  };
}

/** JSON text {id, profiles: [{file_path, vote_count}]}. */
export function imagesOf(id: number, person: Fields): string {
  // The keys keep the service's spelling, and other fields of a picture, such as its width, are
  // left out.
  const profiles = listOf(fieldsOf(person.images).profiles, (picture) => ({
    file_path: text(picture.file_path) ?? "",
    vote_count: decimal(picture.vote_count) ?? 0,
  }));
  return JSON.stringify({ id, profiles });
}

/** The titles that a person had a part in, each once, the best known first. */
export function titlesOf(person: Fields, now: number): ItemBox[] {
  const credits = fieldsOf(person.combined_credits);
  const found = [...listOf(credits.cast, (credit) => credit), ...listOf(credits.crew, (credit) => credit)];
  // Sorted before duplicates are dropped, so the most popular credit of a title is the one that
  // stays. On a tie the stable sort leaves cast ahead of crew.
  found.sort((a, b) => (decimal(b.popularity) ?? 0) - (decimal(a.popularity) ?? 0));
  const entries = new Map<string, ItemBox>();
  for (const credit of found) {
    const entry = entryOf(credit, now);
    // The id contains the type, so film 1 and series 1 are two entries.
    if (entry && !entries.has(entry.id)) entries.set(entry.id, entry);
  }
  return [...entries.values()];
}

/**
 * Gives null for a credit that is neither film nor series or lacks a usable id or title; titlesOf
 * skips it.
 */
function entryOf(credit: Fields, now: number): ItemBox | null {
  const type: MediaType | null = credit.media_type === "movie" || credit.media_type === "tv" ? credit.media_type : null;
  const idTmdb = whole(credit.id);
  const title = text(credit.title) ?? text(credit.name);
  if (type === null || idTmdb === null || title === null) return null;
  // The year below is read from its start: parseInt stops at the hyphen, so "1999-05-01" gives
  // 1999.
  const releaseDate = text(credit.release_date) ?? text(credit.first_air_date);
  const extras = {
    genresTmdb: Array.isArray(credit.genre_ids) ? credit.genre_ids.filter((id) => small(id) !== null) : [],
    originalLanguage: text(credit.original_language),
    originCountries: texts(credit.origin_country),
  };
  return ItemBox.make({
    id: idWithoutSite(type, idTmdb),
    title,
    type,
    updatedAt: now,
    overview: text(credit.overview),
    idTmdb,
    year: releaseDate === null ? null : small(Number.parseInt(releaseDate, 10)),
    posterPath: text(credit.poster_path),
    backdropPath: text(credit.backdrop_path),
    voteAverage: decimal(credit.vote_average),
    releaseDate,
    originalTitle: text(credit.original_title) ?? text(credit.original_name),
    idProvPairsSlug: "{}",
    dataExtra: new Map([["catalogV3", JSON.stringify(extras)]]),
  });
}
