/*
 * Builds the person records of the TMDB-shaped service from the invented catalogue. The details
 * stand alone, while the extras are a table of functions that the routes look up by name, for a
 * path of its own or to be added to the details. Credits are not stored with a person but gathered
 * from the titles on each call.
 */
import { portraitPath } from "../art/pictures.ts";
import type { Language } from "../catalogue/names.ts";
import { biographyOf, type Person } from "../catalogue/people.ts";
import { titles } from "../catalogue/titles.ts";
import { type Json, pictureRecord, titleSummary } from "./title_records.ts";

/**
 * Pads the id to five digits: 42 becomes "nm9900042".
 */
const imdbIdOf = (person: Person) => `nm99${String(person.id).padStart(5, "0")}`;

export function personDetails(person: Person, language: Language): Json {
  // The alias shortens the first word to its initial and keeps the rest.
  const [first, ...rest] = person.name.split(" ");
  return {
    adult: false,
    also_known_as: [`${first![0]}. ${rest.join(" ")}`],
    biography: biographyOf(person)[language],
    birthday: person.born,
    deathday: null,
    gender: person.gender,
    homepage: null,
    id: person.id,
    imdb_id: imdbIdOf(person),
    known_for_department: person.department,
    name: person.name,
    place_of_birth: person.place[language],
    popularity: person.popularity,
    profile_path: portraitPath(person),
  };
}

/**
 * People are compared as objects, so the person must come from the catalogue. Somebody with two
 * roles or jobs in a title gets two records, whose credit ids differ by position.
 */
function creditsOf(person: Person, language: Language, kinds: ("movie" | "tv")[]): Json {
  const own = titles.filter((title) => kinds.includes(title.kind));
  return {
    cast: own.flatMap((title) =>
      title.cast.flatMap((credit, order) =>
        credit.person === person
          ? [
              {
                ...titleSummary(title, language),
                character: credit.character,
                credit_id: `${title.key}-cast-${order}`,
                order,
              },
            ]
          : [],
      ),
    ),
    crew: own.flatMap((title) =>
      title.crew.flatMap((credit, order) =>
        credit.person === person
          ? [
              {
                ...titleSummary(title, language),
                credit_id: `${title.key}-crew-${order}`,
                department: credit.department,
                job: credit.job,
              },
            ]
          : [],
      ),
    ),
  };
}

/**
 * The keys are the names used in requests, so renaming one changes the service.
 */
export const personExtras: Record<string, (person: Person, language: Language) => Json> = {
  combined_credits: (person, language) => creditsOf(person, language, ["movie", "tv"]),
  movie_credits: (person, language) => creditsOf(person, language, ["movie"]),
  tv_credits: (person, language) => creditsOf(person, language, ["tv"]),
  // Portraits are numbered from 1, and the last figure falls by three with each: 12, 9, 6.
  images: (person) => ({
    profiles: Array.from({ length: person.portraits }, (_, index) =>
      pictureRecord(portraitPath(person, index + 1), 1000, 1500, null, 12 - index * 3),
    ),
  }),
  external_ids: (person) => ({
    imdb_id: imdbIdOf(person),
    wikidata_id: `Q98${person.id}`,
    facebook_id: null,
    instagram_id: null,
    twitter_id: null,
  }),
};
