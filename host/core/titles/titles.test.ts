/*
 * Runs the title handlers against a local web server that plays the metadata service, the review
 * site and Wikidata. A test calls start with a function that answers the server's requests, often
 * catalogue, which looks them up in a table of records. It then asks through the job client and
 * compares the decoded answers, and in places also the number of requests that reached the server.
 * What start opens is collected in a shared list and closed after each test.
 */
import type { ServerResponse } from "node:http";
import { afterEach, expect, test } from "vitest";
import { Item } from "../../../src/shared/messages/index.ts";
import { jobClient } from "../testing/job_client.ts";
import { webService } from "../testing/web_service.ts";
import { createTitles } from "./index.ts";

/**
 * Spread into cast, crew and person records, which add or replace fields.
 */
const person = {
  adult: false,
  gender: 1,
  id: 7,
  known_for_department: "Acting",
  name: "Ana Ruiz",
  original_name: "Ana Ruiz",
  popularity: 3.5,
  profile_path: "/ana.jpg",
};
/**
 * Has the site and the key that trailersOf insists on; without them the trailer lists would stay
 * empty.
 */
const video = { iso_639_1: "en", name: "Official", key: "abc", site: "YouTube", type: "Trailer" };
/**
 * The Spanish record. Its empty overview and its empty list of videos are each enough to make
 * TitleSource ask for the English one too.
 */
const film = {
  id: 603,
  title: "La luz",
  original_title: "The Light",
  release_date: "2024-03-01",
  overview: "",
  tagline: "",
  imdb_id: "tt0001",
  vote_average: 7.5,
  vote_count: 1200,
  runtime: 101,
  budget: 5_000_000_000,
  revenue: 9_000_000_000,
  genres: [{ id: 18, name: "Drama" }],
  belongs_to_collection: { id: 4, name: "Saga", poster_path: null, backdrop_path: "/saga.jpg" },
  production_countries: [{ iso_3166_1: "ES", name: "Spain" }],
  credits: {
    cast: [{ ...person, character: "Marta", credit_id: "c1", order: 0 }],
    crew: [{ ...person, id: 8, department: "Directing", job: "Director", credit_id: "c2" }],
  },
  videos: { results: [] as object[] },
  release_dates: {
    results: [{ iso_3166_1: "ES", release_dates: [{ note: "", release_date: "2024-03-01T00:00:00.000Z", type: 3 }] }],
  },
  external_ids: { wikidata_id: "Q42" },
};
/**
 * The keys are path, space and language, as catalogue puts them together. The series has an
 * overview and a video in Spanish, so it needs no English record.
 */
const records: Record<string, object> = {
  "/3/movie/603 es": film,
  "/3/movie/603 en": { ...film, title: "The Light", overview: "A light.", videos: { results: [video] } },
  "/3/tv/603 es": {
    name: "Serie",
    first_air_date: "2020-01-01",
    overview: "Sí.",
    videos: { results: [video] },
    aggregate_credits: { cast: [{ ...person, roles: [{ character: "A" }, { character: "B" }] }], crew: [] },
    last_episode_to_air: { id: 1, episode_number: 4, season_number: 2, air_date: "2021-01-01" },
  },
  "/3/person/7 es": {
    ...person,
    biography: "",
    images: { profiles: [{ file_path: "/a.jpg", vote_count: 3, width: 5 }] },
    combined_credits: {
      cast: [
        { media_type: "movie", id: 1, title: "Less known", popularity: 1, release_date: "1999-05-01" },
        { media_type: "tv", id: 1, name: "Known", popularity: 9, genre_ids: [18] },
      ],
      crew: [{ media_type: "tv", id: 1, name: "Known", popularity: 9 }],
    },
  },
  "/3/person/7 en": { ...person, biography: "Born somewhere." },
};

const running: { close(): Promise<void> }[] = [];
afterEach(async () => {
  // splice empties the list as it hands out the entries, so nothing is closed again after the next
  // test. The titles were pushed first and are closed before the server they talk to.
  for (const one of running.splice(0)) await one.close();
});

/**
 * The metadata service, the review site and Wikidata share one server, so service.asked holds the
 * requests to all three.
 */
async function start(respond: (address: URL, response: ServerResponse) => void, limitMs = 4000) {
  const service = await webService(respond);
  const titles = createTitles({
    tmdbApiUrl: service.url,
    tmdbApiKey: "secret-key",
    tmdbSiteUrl: "https://titles.example",
    filmaffinityUrl: service.url,
    imdbUrl: "",
    wikidataUrl: service.url,
    limitMs,
  });
  running.push(titles, service);
  return { ...jobClient(titles.handlers), service };
}

/**
 * A path or language without a record gets a 404: "/3/person/7 fr" isn't in the table, for
 * example.
 */
function catalogue(address: URL, response: ServerResponse): void {
  const record = records[`${address.pathname} ${address.searchParams.get("language")}`];
  response.writeHead(record ? 200 : 404).end(JSON.stringify(record ?? { success: false }));
}

const details = (type: "movie" | "tv", tmdbId = 603) => ({ type, tmdbId, eeuurr: "", language: "es" });
/**
 * A film with little more than its id, so the handlers have to fetch what they answer with.
 */
const about = (id: number) => ({ item: Item.make({ id, type: "movie" }), eeuurr: "", language: "es" });

test("a film's details come whole, with English where the language has nothing", async () => {
  const { ask, service } = await start(catalogue);
  const { item } = await ask("GetDetailsItemReq", details("movie"), "GetDetailsItemResp");
  // The title stays Spanish, while overview and trailers come from the English record. The tagline
  // is empty in both and ends as null.
  expect(item).toMatchObject({
    id: 603,
    type: "movie",
    title: "La luz",
    originalTitle: "The Light",
    overview: "A light.",
    tagline: null,
    revenue: 9_000_000_000,
    // More than the field can hold.
    budget: null,
    belongsToCollection: { id: 4, name: "Saga", backdropPath: "/saga.jpg" },
    externalIds: { imdbId: "tt0001", wikidataId: "Q42" },
    releaseDates: [{ country: "ES", releaseDate: "2024-03-01T00:00:00.000Z", type: 3 }],
    trailers: { id: 603, results: [{ name: "Official", key: "abc" }] },
    team: {
      id: 603,
      cast: [{ id: 7, character: "Marta", knownForDepartment: "acting" }],
      crew: [{ id: 8, job: "Director" }],
    },
  });

  // What screens ask for next needs no further question.
  const { team } = await ask("GetTeamReq", about(603), "GetTeamResp");
  expect(team).toEqual(item!.team);
  const rating = await ask("GetRatingReq", { ...about(603), site: "tmdb" }, "GetRatingResp");
  expect(rating).toEqual({
    rating: { site: "tmdb", score: 7.5, votes: 1200, url: "https://titles.example/movie/603" },
  });
  // One question in Spanish and one in English, both for the details; the team and the rating
  // added none.
  expect(service.asked).toHaveLength(2);
});

// Film and series both have the id 603 here, so a record remembered by its id alone would bring
// back the film.
test("a series of the same id is another title", async () => {
  const { ask } = await start(catalogue);
  await ask("GetDetailsItemReq", details("movie"), "GetDetailsItemResp");
  const { item } = await ask("GetDetailsItemReq", details("tv"), "GetDetailsItemResp");
  // The record has a name but no title, and its two roles are joined into one character.
  expect(item).toMatchObject({
    id: 603,
    type: "tv",
    title: "Serie",
    firstAirDate: "2020-01-01",
    team: { cast: [{ character: "A, B" }] },
    lastEpisodeToAir: { episodeNumber: 4, seasonNumber: 2, airDate: "2021-01-01" },
  });
});

test("a person's details, pictures and titles", async () => {
  const { ask } = await start(catalogue);
  // Sets the language to Spanish, because requests about people carry none. Without this step the
  // person would be read in English, and that record has neither pictures nor titles.
  await ask("GetDetailsItemReq", details("movie"), "GetDetailsItemResp");
  const request = { personId: 7, eeuurr: "" };
  const { people } = await ask("GetPeopleReq", request, "GetPeopleResp");
  // The Spanish biography is empty, so this one comes from the English record; the other fields
  // stay as they were.
  expect(people).toMatchObject({ biography: "Born somewhere.", gender: 1, profilePath: "/ana.jpg" });
  const { images } = await ask("GetPeopleImagesReq", request, "GetPeopleImagesResp");
  expect(JSON.parse(images!)).toEqual({ id: 7, profiles: [{ file_path: "/a.jpg", vote_count: 3 }] });
  const { items } = await ask("GetItemBoxPeopleReq", request, "GetItemBoxPeopleResp");
  // "Known" leads with a popularity of 9 against 1 and appears once, although it is in both cast
  // and crew. It has no date and therefore no year.
  expect(items.map(({ id, title, year }) => [id, title, year])).toEqual([
    ["tmdb-tv-1", "Known", null],
    ["tmdb-movie-1", "Less known", 1999],
  ]);
});

test("the film review site's rating is read from the title's page there", async () => {
  // The rating takes three steps: the external ids give Q42, the claims of Q42 give 932476, and
  // that number leads to the page.
  const { ask, service } = await start((address, response) => {
    if (address.pathname === "/w/api.php") {
      const claim = { mainsnak: { datavalue: { value: "932476" } } };
      response.end(JSON.stringify({ claims: { P480: [claim] } }));
    } else if (address.pathname === "/es/film932476.html") {
      // The score is read from the content attribute, not from the visible "6,8". No best rating
      // is stated, so it counts as one out of 10.
      response.end('<div itemprop="ratingValue" content="6.8">6,8</div><span itemprop="ratingCount" content="4321">');
    } else if (address.pathname === "/3/movie/603/external_ids") {
      response.end('{"wikidata_id": "Q42"}');
    } else response.writeHead(500).end();
  });
  const { rating } = await ask("GetRatingReq", { ...about(603), site: "filmaffinity" }, "GetRatingResp");
  expect(rating).toEqual({
    site: "filmaffinity",
    score: 6.8,
    votes: 4321,
    url: `${service.url}/es/film932476.html`,
  });
});

// The last two cases leave the response open, so there the handlers have to give up by themselves.
test.each<[string, (address: URL, response: ServerResponse) => void]>([
  ["knows nothing", (_, response) => response.writeHead(404).end("{}")],
  ["fails", (_, response) => response.writeHead(500).end()],
  ["refuses the key", (_, response) => response.writeHead(401).end("{}")],
  ["sends no JSON", (_, response) => response.end("<html>")],
  ["sends another shape", (_, response) => response.end('{"credits": 5, "videos": [1], "images": null, "id": "x"}')],
  ["never answers", () => {}],
  ["stops in the middle", (_, response) => response.writeHead(200, { "content-length": 500 }).write("{")],
])("every request has exactly one answer when the service %s", async (_name, respond) => {
  const { ask, answers, logged } = await start(respond, 300);
  const person = { personId: 7, eeuurr: "" };
  // All requests run at once, and the client hands answers out by arrival, so an ask may get the
  // answer to another and throw. Those errors are dropped here, and the checks below read the
  // recorded answers instead.
  await Promise.all([
    ask("GetDetailsItemReq", details("movie"), "GetDetailsItemResp").catch(() => {}),
    ...([about(603), about(604)] as const).flatMap((title) => [
      ask("GetTeamReq", title, "GetTeamResp").catch(() => {}),
      ask("GetTrailerReq", title, "GetTrailerResp").catch(() => {}),
      ask("GetDatesReleasedReq", title, "GetDatesReleasedResp").catch(() => {}),
      ask("GetRatingReq", { ...title, site: "tmdb" }, "GetRatingResp").catch(() => {}),
      ask("GetRatingReq", { ...title, site: "filmaffinity" }, "GetRatingResp").catch(() => {}),
    ]),
    ask("GetPeopleReq", person, "GetPeopleResp").catch(() => {}),
    ask("GetPeopleImagesReq", person, "GetPeopleImagesResp").catch(() => {}),
    ask("GetItemBoxPeopleReq", person, "GetItemBoxPeopleResp").catch(() => {}),
  ]);
  const messages = (name: string) => answers.filter((answer) => answer.name === name).map(({ message }) => message);
  // One for the details, five for each of the two films and three for the person: 1 + 10 + 3 = 14.
  expect(answers).toHaveLength(14);
  // Teams pass through no queue, so 603 and 604 may come in either order. Trailers do, so their
  // order is checked below.
  expect(messages("GetTeamResp")).toEqual(
    expect.arrayContaining([603, 604].map((id) => ({ team: { id, cast: [], crew: [] } }))),
  );
  expect(messages("GetTrailerResp")).toEqual([603, 604].map((id) => ({ trailer: { id, results: [] } })));
  expect(messages("GetDatesReleasedResp")).toEqual([{ dates: [] }, { dates: [] }]);
  // Two films, each asked about at two sites.
  expect(messages("GetRatingResp")).toEqual(Array(4).fill({ rating: null }));
  // Only counted, because a reply of another shape can still give a person with empty fields where
  // other failures give null.
  expect(messages("GetPeopleResp")).toHaveLength(1);
  expect(messages("GetPeopleImagesResp")).toHaveLength(1);
  expect(messages("GetItemBoxPeopleResp")).toEqual([{ personId: 7, items: [] }]);
  // The text of each error goes to the log, and it must not carry the key that start hands over.
  expect(logged.join("\n")).not.toContain("secret-key");
});

test("answers without an id come in the order of their requests", async () => {
  const { ask } = await start((address, response) => {
    const id = Number(address.pathname.split("/").at(-1));
    const videos = { results: [{ ...video, key: `key ${id}` }] };
    // Film 1 answers 150 ms late, when 2 and 3 are long ready. Without the queue, "key 2" or "key
    // 3" would reach the first ask. Overview and video are both present, so no English question
    // follows.
    setTimeout(() => response.end(JSON.stringify({ overview: "Yes.", videos })), id === 1 ? 150 : 0);
  });
  const found = await Promise.all([1, 2, 3].map((id) => ask("GetTrailerReq", about(id), "GetTrailerResp")));
  expect(found.map(({ trailer }) => trailer.results[0]!.key)).toEqual(["key 1", "key 2", "key 3"]);
});

test("a service that is busy is asked again", async () => {
  let busy = 2;
  const { ask, service } = await start((address, response) => {
    // Counts down from 2: the first request leaves 1 and gets 429, the second leaves 0 and gets
    // 503, and the third reaches the catalogue.
    if (busy-- > 0) response.writeHead(busy ? 429 : 503, { "retry-after": "0.01" }).end();
    else catalogue(address, response);
  });
  const { item } = await ask("GetDetailsItemReq", details("tv"), "GetDetailsItemResp");
  expect(item?.title).toBe("Serie");
  // Two refusals and the answer.
  expect(service.asked).toHaveLength(3);
});
