/*
 * Checks the item helpers mostly through their public index, with entries built by the real JSON
 * reader and not by hand. Tables of cases cover faults, keys and resume positions; the other tests
 * follow one entry through several functions. The default time and the name language are module
 * state shared by all tests here, so the tests that touch them must allow for what ran before or
 * comes after.
 */
import { describe, expect, test, vi } from "vitest";
import { type JsonObject, jsonText, parseJson } from "../json/ordered_json.ts";
import { ItemBox } from "../messages/index.ts";
import {
  categoryRefFromId,
  dataMainFirstFilter,
  dataMainFromJson,
  dataMainToJson,
  episodeAsSeriesItem,
  episodeProviders,
  episodeShortLabel,
  externalLinkFallbackUrl,
  externalLinkQueryFor,
  filterItemToJson,
  itemBoxFromJson,
  itemBoxToJson,
  itemExtras,
  itemGenres,
  itemIdentityKey,
  progressItemId,
  resumePositionOf,
  sameItemOrEpisode,
  setNameLanguage,
} from "./index.ts";
import { providerSetTest, seriesItemFromDetailsUrl } from "./item_providers.ts";

/**
 * Later fields win, so a test can replace a default or, with undefined, take it away.
 */
const given = (more: JsonObject) => itemBoxFromJson({ id: "show-12", title: "The Show", type: "tv", ...more });

describe("an entry's JSON form", () => {
  test("reads every field, keeps the order of provider pairs and comes back the same", () => {
    // The key "10" after "b" is deliberate: a plain object would list it first, so the test would
    // notice lost order.
    const text = `{"id":"a-1x2","title":"T","type":"episode","updatedAt":"2024-01-02T03:04:05Z","voteAverage":"7.5",
      "idProvPairsSlug":{"b":"x","10":"y"},"season":1,"episode":2,"dataInfoExtra":{"Audio":null,"N":7},
      "dataExtra":{"catalogV3":{"genresTmdb":[]},"n":[1]},"idImdb":"tt1","genresTmdb":"[28,12]","headersImg":{}}`;
    const item = itemBoxFromJson(parseJson(text));
    expect(item).toMatchObject({
      updatedAt: 1704164645000,
      voteAverage: 7.5,
      imageUrl: "",
      idProvPairsSlug: '{"b":"x","10":"y"}',
      dataInfoExtra: new Map([
        ["Audio", "null"],
        ["N", "7"],
      ]),
      dataExtra: new Map([
        ["n", "[1]"],
        ["idImdb", "tt1"],
        ["catalogV3", '{"genresTmdb":[28,12]}'],
      ]),
    });
    // The top-level text "[28,12]" has won over the empty list in catalogV3.
    expect(itemExtras(item).genresTmdb).toEqual([28, 12]);
    expect(itemBoxToJson(item)).not.toHaveProperty("headersImg");
    // The empty headers were dropped on writing and are read back as null, hence the one changed
    // field in the comparison.
    expect(ItemBox.equals(itemBoxFromJson(itemBoxToJson(item)), { ...item, headersImg: null })).toBe(true);
  });

  // Each row spoils one field of an otherwise valid entry, so the error can come only from that
  // field.
  test.each([
    ["no id", { id: undefined }],
    ["an unknown type", { type: "series" }],
    ["a fraction for a whole number", { year: 1999.5 }],
    ["no time", { updatedAt: "soon" }],
    ["a header that is no text", { headersImg: { referer: 1 } }],
  ])("fails with %s", (_, fault) => {
    expect(() => given(fault as JsonObject)).toThrow(TypeError);
  });

  test("entries without a time share the first one of the run", () => {
    // The shared time may already have been set by an earlier test, so only equality is checked.
    // Moving the clock shows that the second reading didn't take a new time.
    vi.useFakeTimers();
    const first = given({}).updatedAt;
    vi.advanceTimersByTime(5000);
    expect(given({}).updatedAt).toBe(first);
    vi.useRealTimers();
  });
});

// Each row holds the fields, the identity key and the progress id. The identity key prefers the
// TMDB id and drops an episode suffix, in either case of "x", while the progress id keeps the
// entry's own id. Without season and episode numbers, the identity key of an episode falls back on
// its whole id.
test.each([
  [{ type: "movie", idTmdb: 550 }, "movie:tmdb:550", "show-12"],
  [{ type: "episode", idTmdb: 1399, season: 1, episode: 2 }, "tv:tmdb:1399:1x2", "show-12||1x2"],
  [{ id: "show-12-1X2" }, "tv:id:show-12", "show-12-1X2"],
  [{ id: "show-12-1x2", type: "episode" }, "tv:id:show-12:show-12-1x2", "show-12-1x2||nullxnull"],
  [{ id: "a||1x2", type: "episode", season: 1, episode: 2 }, "tv:id:a||1x2:1x2", "a||1x2"],
])("keys of %j", (fields, identity, progress) => {
  const item = given(fields);
  expect([itemIdentityKey(item), progressItemId(item)]).toEqual([identity, progress]);
});

test("an episode leads back to its series", () => {
  const episode = given({
    id: "x-3x1",
    type: "episode",
    title: "(LAT) The Show - Capítulo 5",
    idSite: "siteA",
    season: 3,
    episode: 1,
    dataExtra: { detailsUrl: "/serie/the-show/", seriesTitle: null },
  });
  // The null seriesTitle is stored as the text "null", which extraTextOf ignores, so the title
  // comes from the episode's own.
  expect(seriesItemFromDetailsUrl(episode)).toMatchObject({
    id: "siteA-the-show-series",
    title: "The Show",
    type: "tv",
    season: null,
    idProvPairsSlug: '{"siteA":"/serie/the-show/"}',
  });
  expect(seriesItemFromDetailsUrl({ ...episode, dataExtra: null })).toBeNull();
  expect(episodeAsSeriesItem({ ...episode, title: "E3xT1 - Pilot" })).toMatchObject({ id: "x", title: "Pilot" });
  // Removing the prefix would leave nothing, so the title stays whole.
  expect(episodeAsSeriesItem({ ...episode, title: "E3xT1 -" }).title).toBe("E3xT1 -");
  expect(episodeShortLabel(episode)).toBe("S3 · E1");
  // An empty id never matches; equal season and episode numbers decide here.
  expect(sameItemOrEpisode({ ...episode, id: "" }, { ...episode, id: "y" })).toBe(true);
});

test("the sites of a title, and whether one of them is for torrents", () => {
  const item = given({ idProvPairsSlug: { " ": 1, b: "x", "7": "y" }, idSite: " TorA " });
  // The blank key is dropped and idSite isn't listed, since the pairs name sites. "7" comes first
  // because this is a plain object, not parsed text.
  expect(episodeProviders(item)).toEqual(["7", "b"]);
  expect(episodeProviders({ ...item, idProvPairsSlug: "{" })).toEqual(["TorA"]);
  // The match is found through idSite alone, after trimming and lowering its case.
  expect(providerSetTest(item, ["tora"])).toBe(true);
  expect(providerSetTest(item, ["torb"])).toBe(false);
});

test("genres and categories are named in the application's language", () => {
  const item = given({ genresTmdb: ["28", 28, 0, "x", 5], categoryIds: [900004] });
  // "28" and 28 merge, 0 and "x" are dropped, and 5 has no row, so it gets a numbered name.
  expect(itemGenres(item).map((genre) => genre.name)).toEqual(["Action", "Genre 5", "Soap operas"]);
  setNameLanguage("es");
  expect(categoryRefFromId(900004).name).toBe("Telenovelas");
  // Puts the language back, as later tests would otherwise get Spanish names.
  setNameLanguage("en_US");
});

// Expected positions lie five seconds before the place reached. The rows at 0.95 and 0.97 stand on
// either side of the point where a title counts as finished.
test.each([
  [1200, 0.5, 1195],
  [45, 0.1, null],
  [5400, 0.95, 5395],
  [5500, 0.97, null],
  [1200, 1.2, null],
])("watched %d s, a share of %d: resumes at %s", (seconds, ratio, expected) => {
  expect(resumePositionOf({ id: "a", seconds, ratio })).toBe(expected);
});

test("a sections page and its filters", () => {
  const page = dataMainFromJson({
    mediaType: "movie",
    sections: [{ name: "New", items: [{ id: "a", title: "A", type: "movie" }] }],
    filtersGroup: [{ filters: [] }, { label: "Genre", filters: [{ label: "Action", value: "28" }] }],
  });
  expect(page.sections[0]).toMatchObject({ isFilterable: false, isGrid: null });
  // The first group has no filters and is passed over. The text "28" is written as a number, while
  // "new" below stays text.
  expect(filterItemToJson(dataMainFirstFilter(page))).toEqual({ label: "Action", value: 28 });
  expect(filterItemToJson({ label: null, value: "new" })).toEqual({ label: null, value: "new" });
  expect(jsonText(dataMainToJson(page))).not.toContain("filtersGroup");
  expect(() => dataMainFromJson({ sections: [{ items: [] }] })).toThrow();
});

test("the search address of an outside site", () => {
  const query = externalLinkQueryFor("imdb", given({ releaseDate: "1999-03-31" }), null);
  // The year comes from the release date; without one, no encoded space may remain after the
  // title.
  expect(externalLinkFallbackUrl(query)).toBe("https://www.imdb.com/find/?q=The%20Show%201999&s=tt");
  expect(externalLinkFallbackUrl({ ...query, year: null })).toBe("https://www.imdb.com/find/?q=The%20Show&s=tt");
});
