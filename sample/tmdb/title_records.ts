/*
 * Turns the catalogue's films, series, collections and people into snake_case JSON records,
 * picking texts by language. Small builders make parts such as pictures and companies. From these,
 * titleSummary makes the short form for lists, while filmDetails and seriesDetails spread
 * sharedDetails and add what belongs to their kind. Extras are looked up by name in titleExtras,
 * whose functions take a title and a language. Nothing is kept between calls: production companies
 * and release dates are drawn from a generator made from the title's key.
 */
import {
  backdropPath,
  brandPath,
  logoPath,
  portraitPath,
  posterPath,
  seasonPosterPath,
  stillPath,
} from "../art/pictures.ts";
import {
  companies,
  countryNames,
  genreNames,
  type Language,
  languageNames,
  networks,
  textOf,
} from "../catalogue/names.ts";
import type { Person } from "../catalogue/people.ts";
import { randomFrom } from "../catalogue/random.ts";
import { airingOf, type Episode, episodesOf, seasonOf } from "../catalogue/seasons.ts";
import { type Collection, type Film, type Series, similarTo, type Title } from "../catalogue/titles.ts";

export type Json = Record<string, unknown>;

/**
 * The id must be a key of genreNames; the assertion only quiets the compiler and checks nothing at
 * run time.
 */
export const genreRecord = (id: number, language: Language) => ({ id, name: textOf(genreNames[id]!)[language] });

const pictures = (title: Title, language: Language) => ({
  backdrop_path: backdropPath(title),
  poster_path: posterPath(title, language),
});

/** A title as lists and searches show it. */
export function titleSummary(title: Title, language: Language): Json {
  // Films and series carry the same facts under different keys, so the kind decides which set is
  // made. A series has no date of its own here: it takes the start of season 1.
  const names =
    title.kind === "movie"
      ? {
          title: title.title[language],
          original_title: title.originalTitle,
          release_date: title.released,
          video: false,
        }
      : {
          name: title.title[language],
          original_name: title.originalTitle,
          first_air_date: seasonOf(title, 1).starts,
          origin_country: [title.country],
        };
  return {
    adult: false,
    ...pictures(title, language),
    genre_ids: title.genres,
    id: title.id,
    media_type: title.kind,
    original_language: title.language,
    overview: title.overview[language],
    popularity: title.popularity,
    vote_average: title.votes.average,
    vote_count: title.votes.count,
    ...names,
  };
}

/**
 * Shared by production companies and networks, which differ only in the range that their ids come
 * from. The logo follows from the name alone.
 */
function companyRecord(name: string, id: number, country: string) {
  return { id, logo_path: brandPath(name), name, origin_country: country };
}

/**
 * Takes a few companies from the front of a shuffled list. The id comes from the place in the
 * unshuffled list, so a company keeps it across titles: the third one is 90_003 wherever it
 * appears. Reordering the list would change the ids.
 */
const makersOf = (title: Title) => {
  const random = randomFrom(`companies ${title.key}`);
  return random
    .shuffled(companies)
    .slice(0, random.integer(1, 3))
    .map((name) => companyRecord(name, 90_001 + companies.indexOf(name), title.country));
};

const spokenIn = (title: Title) => {
  // The pair holds the language's own name first and the English one second; swapping them would
  // exchange the two fields below.
  const [own, english] = languageNames[title.language]!;
  return [{ english_name: english, iso_639_1: title.language, name: own }];
};

/**
 * The base that both kinds of details spread first and then extend. Country names stay English
 * whatever language is asked for, unlike the genres, overview and tagline.
 */
function sharedDetails(title: Title, language: Language): Json {
  return {
    adult: false,
    ...pictures(title, language),
    genres: title.genres.map((id) => genreRecord(id, language)),
    homepage: "",
    id: title.id,
    origin_country: [title.country],
    original_language: title.language,
    overview: title.overview[language],
    popularity: title.popularity,
    production_companies: makersOf(title),
    production_countries: [{ iso_3166_1: title.country, name: textOf(countryNames[title.country]!).en }],
    spoken_languages: spokenIn(title),
    tagline: title.tagline[language],
    vote_average: title.votes.average,
    vote_count: title.votes.count,
  };
}

/**
 * For a film outside a collection, the && passes the empty value on instead of reading its fields.
 */
export function filmDetails(film: Film, language: Language): Json {
  return {
    ...sharedDetails(film, language),
    belongs_to_collection: film.collection && {
      id: film.collection.id,
      name: film.collection.name[language],
      poster_path: posterPath(film.collection, language),
      backdrop_path: backdropPath(film.collection),
    },
    budget: film.budget,
    imdb_id: film.imdbId,
    original_title: film.originalTitle,
    release_date: film.released,
    revenue: film.revenue,
    runtime: film.minutes,
    status: "Released",
    title: film.title[language],
    video: false,
  };
}

/**
 * Serves season lists as well as the last and next episode of a series, so a field added here
 * appears in all three. The still is found by series, season and episode number together.
 */
function episodeRecord(series: Series, episode: Episode, language: Language): Json {
  return {
    air_date: episode.aired,
    episode_number: episode.number,
    episode_type: "standard",
    id: episode.id,
    name: episode.title[language],
    overview: episode.overview[language],
    production_code: "",
    runtime: episode.minutes,
    season_number: episode.season,
    show_id: series.id,
    still_path: stillPath(series, episode.season, episode.number),
    vote_average: episode.votes.average,
    vote_count: episode.votes.count,
  };
}

export function seasonDetails(series: Series, number: number, language: Language): Json | null {
  // Seasons count from 1, so 0 gives null, and so does 4 for a series of three. The check stands
  // before seasonOf, which is thus not asked for a season outside that range.
  if (number < 1 || number > series.seasonCount) return null;
  const season = seasonOf(series, number);
  return {
    _id: `season-${season.id}`,
    air_date: season.starts,
    episodes: episodesOf(series, number).map((episode) => ({
      ...episodeRecord(series, episode, language),
      crew: [],
      guest_stars: [],
    })),
    name: season.name[language],
    networks: networksOf(series),
    overview: season.overview[language],
    id: season.id,
    poster_path: seasonPosterPath(series, number, language),
    season_number: number,
    vote_average: series.votes.average,
  };
}

/**
 * Ids start at 91_001, which keeps them apart from those of production companies as long as that
 * list stays below a thousand names. The network has to be in the list, because indexOf gives -1
 * for a missing one.
 */
const networksOf = (series: Series) => [
  companyRecord(series.data.network, 91_001 + networks.indexOf(series.data.network), series.country),
];

export function seriesDetails(series: Series, language: Language): Json {
  // The next episode decides three things together: in_production, the status and
  // next_episode_to_air. Without one the series counts as ended; without a last one, last_air_date
  // is null.
  const { last, next } = airingOf(series);
  // The index starts at 0 and seasons at 1, hence the added one. At least one season must exist,
  // since the first air date is read from the first entry. The list also gives the episode total:
  // seasons of 8 and 10 make 18.
  const seasons = Array.from({ length: series.seasonCount }, (_, index) => seasonOf(series, index + 1));
  return {
    ...sharedDetails(series, language),
    created_by: series.crew
      .filter((credit) => credit.department === "Writing")
      .map(({ person }) => ({
        id: person.id,
        credit_id: `${series.key}-creator`,
        name: person.name,
        original_name: person.name,
        gender: person.gender,
        profile_path: portraitPath(person),
      })),
    episode_run_time: [series.minutes],
    first_air_date: seasons[0]!.starts,
    in_production: next !== null,
    languages: [series.language],
    last_air_date: last?.aired ?? null,
    last_episode_to_air: last && episodeRecord(series, last, language),
    name: series.title[language],
    next_episode_to_air: next && episodeRecord(series, next, language),
    networks: networksOf(series),
    number_of_episodes: seasons.reduce((sum, season) => sum + season.episodeCount, 0),
    number_of_seasons: series.seasonCount,
    original_name: series.originalTitle,
    seasons: seasons.map((season) => ({
      air_date: season.starts,
      episode_count: season.episodeCount,
      id: season.id,
      name: season.name[language],
      overview: season.overview[language],
      poster_path: seasonPosterPath(series, season.number, language),
      season_number: season.number,
      vote_average: series.votes.average,
    })),
    status: next ? "Returning Series" : "Ended",
    type: "Scripted",
  };
}

/**
 * The films appear in the same short form as in lists and searches, so a change to titleSummary
 * reaches them too.
 */
export function collectionDetails(collection: Collection, language: Language): Json {
  return {
    id: collection.id,
    name: collection.name[language],
    overview: collection.overview[language],
    poster_path: posterPath(collection, language),
    backdrop_path: backdropPath(collection),
    parts: collection.films.map((film) => titleSummary(film, language)),
  };
}

/**
 * Holds what cast and crew entries have in common; the credits functions spread it and add the
 * part or the job.
 */
export function personInCredits(person: Person): Json {
  return {
    adult: false,
    gender: person.gender,
    id: person.id,
    known_for_department: person.department,
    name: person.name,
    original_name: person.name,
    popularity: person.popularity,
    profile_path: portraitPath(person),
  };
}

/**
 * The ratio is rounded to three decimals: 1920 by 1080 gives 1.778. The average grows with the
 * votes, so 12 votes make 6.2. A null language marks a picture that belongs to none.
 */
export const pictureRecord = (path: string, width: number, height: number, language: string | null, votes: number) => ({
  aspect_ratio: Math.round((width / height) * 1000) / 1000,
  height,
  iso_639_1: language,
  file_path: path,
  vote_average: 5 + votes / 10,
  vote_count: votes,
  width,
});

/** What can be appended to a title's details or asked for by itself. */
export const titleExtras: Record<string, (title: Title, language: Language) => Json> = {
  // The order counts from 0 and cast_id from 1. Credit ids are built from the title's key and the
  // position, exactly as in aggregate_credits, so both answers name the same credit alike.
  credits: (title) => ({
    cast: title.cast.map((credit, order) => ({
      ...personInCredits(credit.person),
      cast_id: order + 1,
      character: credit.character,
      credit_id: `${title.key}-cast-${order}`,
      order,
    })),
    crew: title.crew.map((credit, order) => ({
      ...personInCredits(credit.person),
      credit_id: `${title.key}-crew-${order}`,
      department: credit.department,
      job: credit.job,
    })),
  }),
  aggregate_credits: (title) => {
    // Everyone is credited with the whole first season of a series, however many seasons follow; a
    // film counts as one episode.
    const episodes = title.kind === "tv" ? seasonOf(title, 1).episodeCount : 1;
    return {
      cast: title.cast.map((credit, order) => ({
        ...personInCredits(credit.person),
        roles: [{ credit_id: `${title.key}-cast-${order}`, character: credit.character, episode_count: episodes }],
        total_episode_count: episodes,
        order,
      })),
      crew: title.crew.map((credit, order) => ({
        ...personInCredits(credit.person),
        jobs: [{ credit_id: `${title.key}-crew-${order}`, job: credit.job, episode_count: episodes }],
        department: credit.department,
        total_episode_count: episodes,
      })),
    };
  },
  // The position decides the type: the first key is the trailer and those after it are teasers. A
  // title without keys gets an empty list.
  videos: (title, language) => ({
    results: title.videoKeys.map((key, index) => ({
      iso_639_1: language,
      iso_3166_1: language === "es" ? "ES" : "US",
      name:
        index === 0
          ? { es: "Tráiler oficial", en: "Official Trailer" }[language]
          : { es: "Avance", en: "Teaser" }[language],
      key,
      site: "YouTube",
      size: 1080,
      type: index === 0 ? "Trailer" : "Teaser",
      official: true,
      published_at: `${title.year}-01-15T10:00:00.000Z`,
      id: `video-${key}`,
    })),
  }),
  release_dates: (title) => ({ results: title.kind === "movie" ? releaseDatesOf(title) : [] }),
  // Both ratings hang on genre 10762 alone: with it they are TP and TV-Y, without it 12 and TV-14.
  content_ratings: (title) => ({
    results: [
      { descriptors: [], iso_3166_1: "ES", rating: title.genres.includes(10762) ? "TP" : "12" },
      { descriptors: [], iso_3166_1: "US", rating: title.genres.includes(10762) ? "TV-Y" : "TV-14" },
    ],
  }),
  external_ids: (title) => ({
    imdb_id: title.imdbId,
    wikidata_id: title.wikidataId,
    facebook_id: null,
    instagram_id: null,
    twitter_id: null,
    ...(title.kind === "tv" ? { freebase_mid: null, freebase_id: null, tvdb_id: null, tvrage_id: null } : {}),
  }),
  // Votes fall along each list of backdrops and posters, 12, 11, 10 and 9, 8, 7, so sorting by
  // votes keeps this order. The "xx" poster is asked for under that name but recorded with a null
  // language.
  images: (title) => ({
    backdrops: [1, 2, 3].map((variant) => pictureRecord(backdropPath(title, variant), 1920, 1080, null, 13 - variant)),
    logos: (["es", "en"] as const).map((language) => pictureRecord(logoPath(title, language), 1000, 400, language, 4)),
    posters: (["es", "en", "xx"] as const).map((language, index) =>
      pictureRecord(posterPath(title, language), 1000, 1500, language === "xx" ? null : language, 9 - index),
    ),
  }),
  // Sixteen are asked for, fewer than the twenty of a page, so page 1 is enough.
  recommendations: (title, language) =>
    resultPage(
      similarTo(title, 16).map((other) => titleSummary(other, language)),
      1,
    ),
};
// One function under two names. This has to follow the object, because it reads an entry that must
// already exist.
titleExtras.similar = titleExtras.recommendations!;

function releaseDatesOf(film: Film): Json[] {
  const random = randomFrom(`releases ${film.key}`);
  // Negative days lead to dates before the release. A release date that Date.parse can't read
  // makes toISOString throw a RangeError.
  const after = (days: number) => new Date(Date.parse(film.released) + days * 86_400_000).toISOString();
  // The first match wins, so a film with both genres 16 and 27 is rated "A", not "16".
  const rating = film.genres.some((genre) => [10751, 16, 99].includes(genre))
    ? "A"
    : film.genres.includes(27)
      ? "16"
      : "12";
  // The rating is taken from above, so a film carries the same one in every country.
  const dated = (type: number, days: number, note = "") => ({
    certification: rating,
    descriptors: [],
    iso_639_1: "",
    note,
    release_date: after(days),
    type,
  });
  const home = [
    dated(
      1,
      -random.integer(20, 70),
      random.pick(["Festival de Punta Clara", "Festival Internacional de Bahía Blanca", "Semana de Cine de Vera"]),
    ),
    dated(3, 0),
    dated(4, 90),
    dated(5, 140, "Blu-ray & DVD"),
  ];
  // The film's own country is removed first, or it could appear twice in the result. At least
  // seven of the eight remain, so four can be taken. The first of them gets a further entry of
  // type 6 after 300 days, and the second has type 2 in place of 3.
  const abroad = random
    .shuffled(["US", "MX", "FR", "GB", "AR", "DE", "CL", "JP"].filter((country) => country !== film.country))
    .slice(0, 4)
    .map((country, index) => ({
      iso_3166_1: country,
      release_dates: [dated(index === 1 ? 2 : 3, random.integer(7, 80)), ...(index === 0 ? [dated(6, 300)] : [])],
    }));
  return [{ iso_3166_1: film.country, release_dates: home }, ...abroad];
}

/** One page of twenty. */
export function resultPage(all: Json[], page: number): Json {
  // Pages count from 1. Of 45 entries, page 2 holds those at indexes 20 to 39 and total_pages is
  // 3; page 4 has empty results. An empty list still reports one page.
  return {
    page,
    results: all.slice((page - 1) * 20, page * 20),
    total_pages: Math.max(1, Math.ceil(all.length / 20)),
    total_results: all.length,
  };
}
