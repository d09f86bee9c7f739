/*
 * Builds the whole catalogue of films and series once, when the module loads, and offers lookups
 * and searches over it. Ids follow from a record's position in its data, and cast, crew, votes and
 * money are drawn from generators seeded with those ids or with the saga. The order of the
 * declarations matters: the collections exist before the films that add themselves to them, and
 * `regulars` fills up while casts are drawn, so that later parts of a saga find their actors
 * there.
 */
import { filmData, type Wording } from "./film_data.ts";
import { type Language, sagaNames, type Text, textOf, walkOns } from "./names.ts";
import { type Person, people } from "./people.ts";
import { randomFrom } from "./random.ts";
import { seriesData } from "./series_data.ts";

type CastCredit = { person: Person; character: string };
type CrewCredit = { person: Person; job: string; department: string };

type Common = {
  id: number;
  /** Same for film and series that share an id: "film-5060", "series-5060"; the stem of the picture names. */
  key: string;
  slug: string;
  title: Text;
  originalTitle: string;
  tagline: Text;
  overview: Text;
  genres: number[];
  categories: number[];
  year: number;
  minutes: number;
  country: string;
  language: string;
  look: string;
  votes: { average: number; count: number };
  popularity: number;
  cast: CastCredit[];
  crew: CrewCredit[];
  imdbId: string;
  wikidataId: string;
  videoKeys: string[];
};

export type Film = Common & {
  kind: "movie";
  released: string;
  budget: number;
  revenue: number;
  /**
   * Film and collection point at each other, so a film in a saga can't go through JSON.stringify
   * as it is.
   */
  collection: Collection | null;
};
export type Series = Common & { kind: "tv"; data: (typeof seriesData)[number]; seasonCount: number };
export type Title = Film | Series;
export type Collection = { id: number; key: string; name: Text; overview: Text; films: Film[] };

const firstId = 5001;

export const collections: Collection[] = Object.values(sagaNames).map((saga) => ({
  id: saga.id,
  key: `collection-${saga.id}`,
  name: textOf(saga.name),
  overview: textOf(saga.overview),
  films: [],
}));

function slugOf(text: string): string {
  // NFD splits an accented letter into letter and mark, and the marks must go before other
  // characters are replaced; otherwise the accent in "Cartógrafa" would leave a hyphen inside the
  // word.
  return text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
}

const actors = people.filter((person) => person.department === "Acting");

/** Who plays whom in every part of a saga. */
const regulars = new Map<string, Person>();

/**
 * Roles come as "f Ana, m Luis": a sex letter, a space and the name, with comma and space between
 * roles. They are all cast, even beyond `size`; walk-ons fill up what is missing.
 */
function castOf(roles: string, seed: string, saga: string | undefined, year: number, size: number): CastCredit[] {
  const random = randomFrom(`cast ${seed}`);
  const taken = new Set<Person>();
  const cast: CastCredit[] = [];
  const play = (sex: string, character: string) => {
    const part = `${saga ?? seed} ${character}`;
    const gender = sex === "f" ? 1 : 2;
    const free = actors.filter((person) => person.gender === gender && !taken.has(person));
    // For a film of 2000 this leaves those born in 1987 or before; when nobody fits, age is
    // ignored.
    const grown = free.filter((person) => Number(person.born.slice(0, 4)) < year - 12);
    // A series that has run for decades has a younger cast by now.
    const person = regulars.get(part) ?? random.pick(grown.length > 0 ? grown : free);
    regulars.set(part, person);
    taken.add(person);
    cast.push({ person, character });
  };
  for (const role of roles.split(", ")) play(role[0]!, role.slice(2));
  while (cast.length < size) {
    const sex = random.pick(["f", "m"] as const);
    // Leaves out a walk-on whose name already begins a character of this cast, so none appears
    // twice.
    const name = random.pick(
      walkOns[sex].filter((known) => cast.every((credit) => !credit.character.startsWith(known))),
    );
    play(sex, name);
  }
  return cast;
}

const jobs: [department: string, job: string][] = [
  ["Directing", "Director"],
  ["Writing", "Screenplay"],
  ["Sound", "Original Music Composer"],
  ["Camera", "Director of Photography"],
  ["Production", "Producer"],
  ["Editing", "Editor"],
  ["Art", "Production Design"],
];

function crewOf(seed: string, saga?: string): CrewCredit[] {
  // A saga seeds the crew in place of the title, which gives all its parts the same one.
  const random = randomFrom(`crew ${saga ?? seed}`);
  return jobs.map(([department, job]) => ({
    person: random.pick(people.filter((person) => person.department === department)),
    job,
    department,
  }));
}

function commonOf(
  kind: "film" | "series",
  id: number,
  data: { es: Wording; en: Wording; original?: string; language: string; roles: string; saga?: string },
  year: number,
) {
  const key = `${kind}-${id}`;
  const random = randomFrom(key);
  // Each wording holds title, tagline and overview, in that order. Multiplying the id by 7 and
  // adding 0 or 3 keeps the IMDb ids of a film and a series with one id apart: 5060 gives
  // tt99035420 and tt99035423.
  return {
    id,
    key,
    slug: slugOf(data.en[0]),
    title: { es: data.es[0], en: data.en[0] },
    originalTitle: data.original ?? (data.language === "en" ? data.en[0] : data.es[0]),
    tagline: { es: data.es[1], en: data.en[1] },
    overview: { es: data.es[2], en: data.en[2] },
    votes: { average: random.integer(61, 88) / 10, count: random.integer(180, 9400) },
    popularity: Math.round(random.between(12, 240) * 1000) / 1000,
    cast: castOf(data.roles, key, data.saga, year, random.integer(8, 13)),
    crew: crewOf(key, data.saga),
    imdbId: `tt99${String(id * 7 + (kind === "film" ? 0 : 3)).padStart(6, "0")}`,
    wikidataId: `Q99${id}${kind === "film" ? 1 : 2}`,
    videoKeys: ["a", "b"]
      .slice(0, random.integer(1, 2))
      .map((letter) => `${kind === "film" ? "fm" : "sr"}-${id}-${letter}`),
  };
}

export const films: Film[] = filmData.map((data, index) => {
  // A record inserted in the middle moves the ids of those after it, and with them everything
  // seeded by id; adding at the end leaves the others as they are.
  const id = firstId + index;
  const random = randomFrom(`money ${id}`);
  const budget = random.integer(9, 460) * 100_000;
  const collection = data.saga ? collections.find((one) => one.id === sagaNames[data.saga!].id)! : null;
  const two = (value: number) => String(value).padStart(2, "0");
  const film: Film = {
    ...commonOf("film", id, data, data.year),
    kind: "movie",
    genres: data.genres,
    categories: data.independent ? [900029] : [],
    year: data.year,
    minutes: data.minutes,
    country: data.country,
    language: data.language,
    look: data.look,
    released: `${data.year}-${two(random.integer(1, 11))}-${two(random.integer(1, 28))}`,
    budget,
    revenue: Math.round(budget * random.between(0.8, 5.5)),
    collection,
  };
  collection?.films.push(film);
  return film;
});

/** Some series ids are also film ids, as in the real service. */
export const series: Series[] = seriesData.map((data, index) => {
  const id = firstId + 50 + index;
  const first = data.starts[0];
  // The first start has to be a date here, as its first four characters are the year. The cast is
  // drawn for eight years later, which lets in actors born at least five years before the start.
  const year = Number(String(first).slice(0, 4));
  return {
    ...commonOf("series", id, data, year + 8),
    kind: "tv",
    genres: data.genres,
    categories: data.categories ?? [],
    year,
    minutes: data.minutes,
    country: data.country,
    language: data.language,
    look: data.look,
    data,
    seasonCount: data.seasons.length,
  };
});

export const titles: Title[] = [...films, ...series];
export const filmById = new Map(films.map((film) => [film.id, film]));
export const seriesById = new Map(series.map((one) => [one.id, one]));
/**
 * An id can belong to both a film and a series, so a search among both kinds needs the key.
 */
export const titleByKey = new Map(titles.map((title) => [title.key, title]));

export function languageOf(text: string | null | undefined): Language {
  return text?.toLowerCase().startsWith("es") ? "es" : "en";
}

/** Titles of the same kind, those that share most genres first. */
export function similarTo(title: Title, limit: number): Title[] {
  const shared = (other: Title) => other.genres.filter((genre) => title.genres.includes(genre)).length;
  // filter makes a new array, so sorting it leaves the order of `titles` alone.
  return titles
    .filter((other) => other !== title && other.kind === title.kind && shared(other) > 0)
    .sort((a, b) => shared(b) - shared(a) || b.popularity - a.popularity)
    .slice(0, limit);
}

/** Finds titles by words of their names, without regard to accents and case. */
export function searchTitles(text: string): Title[] {
  // "Cartógrafa SAL" becomes cartografa and sal, and both must occur in the names, be it inside a
  // longer word. Text of punctuation alone leaves no words and has to stop below, because `every`
  // on an empty list would accept all titles.
  const words = slugOf(text).split("-").filter(Boolean);
  if (words.length === 0) return [];
  return titles
    .filter((title) => {
      const names = slugOf(`${title.title.es} ${title.title.en} ${title.originalTitle}`);
      return words.every((word) => names.includes(word));
    })
    .sort((a, b) => b.popularity - a.popularity);
}
