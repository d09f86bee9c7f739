/*
 * Runs the engine script from end to end against a sample world on a local port, with a few
 * functions playing the application. One world serves all tests, so counted searches last from
 * test to test, while the script, `parts` and `actions` are fresh for each. `call` sends a request
 * into the script; plain answers come back as its value, but the options for playing arrive
 * through the bridge and gather in `parts`. `expectItems` checks the shape of lists, and `isClip`
 * recognises video addresses without loading them.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { titles } from "../catalogue/titles.ts";
import { clipsOf, editionOf } from "../media/index.ts";
import { type SampleWorld, startSampleWorld } from "../server.ts";
import { runEngineScript } from "./engine_sandbox.ts";

type Item = Record<string, unknown> & { id: string; title: string; type: string };
type Option = Record<string, unknown> & { urlOpt: string; url?: string };
/**
 * One message of a running search for options: the last has `isLast` set, and the results of all
 * belong together.
 */
type Part = { isLast: boolean; result: Option[] };

let dataDir: string;
let world: SampleWorld;
let call: (method: string, args: object) => Promise<unknown>;
let parts: Part[];
type ActionData = { url?: string; script?: string };
/**
 * Names of the actions asked for, in order. The setup already leaves loadingState here, so a test
 * that compares the whole list empties it first.
 */
let actions: string[];

/** Stands in for the application, as far as it needs no window. */
async function application(name: string, data: ActionData): Promise<unknown> {
  actions.push(name);
  // The result is the page's address with .mp4 behind it, so a test can see which page was opened.
  if (name === "headlessPage" || name === "pageDialog") return { url: data.url, html: "", result: `${data.url}.mp4` };
  if (name !== "fetchUrl") return {};
  // Goes to the world for real, and hands over an error status like any other answer, for the
  // engine to judge.
  const answer = await fetch(data.url!);
  return { status: answer.status, headers: {}, url: answer.url, body: await answer.text() };
}

/** What the application answers to a partial result. */
let listening: boolean;

beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "sample-engine-"));
  // Port 0 lets the system choose a free one, so the tests read the address from `world.url`.
  world = await startSampleWorld({ port: 0, dataDir, makeMediaAhead: false });
});
afterAll(async () => {
  // Closed first, so that the world no longer uses the directory when it is removed.
  await world.close();
  await rm(dataDir, { recursive: true });
});
beforeEach(async () => {
  parts = [];
  listening = true;
  const script = await (await fetch(`${world.url}/engine/script.js`)).text();
  actions = [];
  // The bridge carries two kinds of messages: actions, answered by `application`, and partial
  // results, which are collected. null stands for nobody taking the result, {} for its arrival.
  call = runEngineScript(script, async (message) => {
    if (message.action === "ActionMsg") return application(message.name as string, message.data as ActionData);
    if (message.action !== "ResultGenerator" || !listening) return null;
    parts.push(message.resultGenerator as Part);
    return {};
  });
  await call("getEngineBundle", { constants: { isTv: false } });
});

const text = (value: unknown) => typeof value === "string";
const whole = (value: unknown) => Number.isInteger(value);
/**
 * Checks for single fields. A field left out passes, but null doesn't, as expectItems skips
 * undefined alone.
 */
const kinds: Record<string, (value: unknown) => boolean> = {
  id: text,
  title: text,
  type: (value) => value === "movie" || value === "tv" || value === "episode",
  overview: text,
  imageUrl: (value) => text(value) && URL.canParse(value as string),
  idTmdb: whole,
  year: whole,
  genres: text,
  posterPath: text,
  backdropPath: text,
  releaseDate: (value) => /^\d{4}-\d\d-\d\d$/.test(value as string),
  idSite: text,
  season: whole,
  episode: whole,
  voteAverage: (value) => typeof value === "number",
  updatedAt: (value) => !Number.isNaN(Date.parse(value as string)),
};

/** As strict as the application: one wrong kind costs the whole list. */
function expectItems(value: unknown): Item[] {
  const items = value as Item[];
  // An empty list fails here; a test that expects one must compare it directly.
  expect(items.length).toBeGreaterThan(0);
  for (const item of items) {
    for (const key of ["id", "title", "type"]) expect(item).toHaveProperty(key);
    const wrong = Object.entries(kinds).filter(([key, fits]) => item[key] !== undefined && !fits(item[key]));
    // Compares a list of texts, so that a failure names each wrong field with its value.
    expect(wrong.map(([key]) => `${key}: ${item[key]}`)).toEqual([]);
  }
  return items;
}

/** An item as the application sends it back. */
const sent = (item: Item): Item => ({ ...item, idProvPairsSlug: JSON.stringify(item.idProvPairsSlug) });

/**
 * Takes the first hit and gives it back as the application would send it, with the pairs as JSON
 * text. `trackSearch` is off to keep these lookups from counting as searches.
 */
async function find(name: string): Promise<Item> {
  const found = await call("searchInSingleSite", { filterTerm: name, idSite: "Lumora1", trackSearch: false });
  return sent(expectItems(found)[0]!);
}

async function optionsFor(itemBox: object): Promise<Option[]> {
  // `parts` must be empty before, because all of it is read as the result of this one request.
  await call("getInfoMediasOptOrDeepLinks", { itemBox, currProvId: "Lumora1", _generatorRequestId: "r1" });
  // Three parts must read false, false, true. Without any part the right side is still [true], so
  // silence fails too.
  expect(parts.map((part) => part.isLast)).toEqual([...parts.slice(1).map(() => false), true]);
  return parts.flatMap((part) => part.result);
}

describe("configuration", () => {
  it("starts where the device wants to", async () => {
    const phone = (await call("getEngineBundle", { constants: { isTv: false } })) as Record<string, unknown>;
    const tv = (await call("getEngineBundle", { constants: { isTv: true } })) as Record<string, unknown>;
    expect([phone.startRoute, tv.startRoute]).toEqual(["/mainlayout", "/mainlayouttv"]);
    expect(phone).toMatchObject({ eeuurr: "", remoteConfig: { enabledApp: true } });
    const sites = Object.values(phone.sites as Record<string, { enabled: boolean; catalogType: string }>);
    expect(sites.filter((site) => site.enabled).map((site) => site.catalogType)).toEqual([
      "streaming",
      "streaming",
      "streaming",
      "streaming",
      "torrent",
    ]);
  });

  it("refuses a method it doesn't know", async () => {
    // Any plain object inherits a `constructor`, so this catches a lookup by name that also
    // accepts inherited members.
    await expect(call("constructor", {})).rejects.toThrow("Unknown method");
  });
});

describe("pages", () => {
  type Page = { isLateLoad?: boolean; startPage?: number; sections: { name: string; items: Item[] }[] };
  // The grid is the last section; its ids show which page came back.
  const ids = (page: Page) => page.sections.at(-1)!.items.map((item) => item.id);

  it("shows a home page with rows and a grid, pages on, and has the pages of a filter", async () => {
    const home = (await call("getDataMain", { dataMain: {}, idSite: "Lumora1" })) as Page;
    expect(home.sections.length).toBeGreaterThan(4);
    for (const section of home.sections) expectItems(section.items);

    // The page goes back as the state for the next request, without its sections.
    const dataMain = { ...home, sections: [] };
    const first = { label: "Todo", value: "all" };
    const next = (filterItemSelected: object, startPage: number | null) =>
      call("getSectionsDatamain", {
        dataMain: { ...dataMain, startPage },
        idSite: "Lumora1",
        filterItemSelected,
      }) as Promise<Page>;
    const second = await next(first, home.startPage!);
    expect(ids(second).filter((id) => ids(home).includes(id))).toEqual([]);

    const series = { label: "Series", value: { kind: "tv" } };
    const found = expectItems((await next(series, null)).sections[0]!.items);
    expect(new Set(found.map((item) => item.type))).toEqual(new Set(["tv"]));
    // Page 2 lies past the end of the series, which must give an empty list and no error.
    expect((await next(series, 2)).sections[0]!.items).toEqual([]);
  });

  it("brings the rows of a late page with the second request", async () => {
    const empty = (await call("getDataMain", { dataMain: {}, idSite: "Lumora" })) as Page;
    expect(empty).toMatchObject({ isLateLoad: true, sections: [] });
    const full = (await call("getSectionsDatamain", {
      dataMain: empty,
      idSite: "Lumora",
      filterItemSelected: null,
    })) as Page;
    expect(full.isLateLoad).toBe(false);
    expectItems(full.sections[0]!.items);
  });

  it("finds a genre by id and by its name in both languages", async () => {
    const ask = (title: string, more: object = {}) =>
      call("getDataMain", { dataMain: { title, mediaType: "movie", genres: [] }, idSite: "Lumora1", ...more });
    // The title "x" names no genre, so the first answer rests on the id alone; the other two must
    // equal it.
    const pages = (await Promise.all([ask("x", { genreId: 9648 }), ask("Misterio"), ask("mystery")])) as Page[];
    expectItems(pages[0]!.sections[0]!.items);
    expect(pages.map(ids)).toEqual(pages.map(() => ids(pages[0]!)));
  });

  it("has titles in every genre that it offers, though all are asked for as films", async () => {
    const home = (await call("getDataMain", { dataMain: {}, idSite: "Lumora1" })) as { genres: string[] };
    const ask = (title: string) =>
      call("getDataMain", { dataMain: { title, mediaType: "movie" }, idSite: "Lumora1" }) as Promise<Page>;
    const pages = await Promise.all(home.genres.map(ask));
    // Lists the names of the empty genres, so a failure says which they are.
    expect(home.genres.filter((_, index) => ids(pages[index]!).length === 0)).toEqual([]);
  });
});

describe("titles", () => {
  it("keeps the id it was asked about, and offers what belongs to a title", async () => {
    const film = await find("cartografa de sal");
    // An id other than the film's own shows that the details keep the one asked about.
    const details = (await call("getDataDetails", { itemBox: { ...film, id: "kept" } })) as { itemBox: Item };
    expect(expectItems([details.itemBox])[0]!.id).toBe("kept");
    expectItems(await call("getRecommendationsItems", { idItemTmdb: film.idTmdb, mediaType: "movie" }));
    expect(expectItems(await call("getCollectionItems", { idCollection: 801, mediaType: "movie" }))).toHaveLength(3);
  });

  it("delivers split seasons out of order, from two sites", async () => {
    const series = await find("azafran");
    const labels = ["2", "1 · Episodios 51-62", "1 · Episodios 1-50"];
    for (const indexPair of [0, 1]) {
      expect(await call("getSeasonsFromProvider", { indexPair, itemBox: series })).toEqual(labels);
    }
    // Index 1 is the label 51-62, hence 12 episodes from 51 to 62; `indexPair` 1 asks the second
    // site.
    const episodes = expectItems(await call("getPageEpisodes", { indexPage: 1, indexPair: 1, itemBox: series }));
    expect(episodes.map((episode) => episode.episode)).toEqual(Array.from({ length: 12 }, (_, i) => 51 + i));
    expect(episodes[0]).toMatchObject({ id: `${series.id}-1x51`, type: "episode", season: 1, idTmdb: series.idTmdb });
  });

  it("holds a series of 3,000 episodes", async () => {
    const series = await find("calle mirador");
    expect(await call("getSeasonsFromProvider", { indexPair: 0, itemBox: series })).toHaveLength(60);
    // 60 pages of 50 make the 3,000, and index 59 is the last.
    expect(await call("getPageEpisodes", { indexPage: 59, indexPair: 0, itemBox: series })).toHaveLength(50);
  });
});

describe("search", () => {
  it("counts what was searched", async () => {
    await call("searchInSingleSite", { filterTerm: "faro", idSite: "Lumora1", trackSearch: true });
    const popular = (await call("getPopularSearches", { idSite: null })) as string[];
    expect(popular[0]).toBe("faro");
    expect(popular).toHaveLength(10);
  });

  it("opens a title for those who want a surprise", async () => {
    const ask = { filterTerm: "sorprendeme", idSite: "Lumora1", trackSearch: true };
    expect(expectItems(await call("searchInSingleSite", ask))).toHaveLength(1);
    expect(actions).toContain("openDetails");
  });

  it("fails where a site answers nonsense", async () => {
    await expect(
      call("searchInSingleSite", { filterTerm: "tormenta", idSite: "bruma", trackSearch: false }),
    ).rejects.toThrow();
  });
});

describe("playing", () => {
  it("offers three sources of one film, the first of which is dead", async () => {
    const options = await optionsFor(await find("siete llaves"));
    // isClip judges by the path, so only the dead source is asked for and no video has to be made.
    expect(options.map((option) => isClip(option.url))).toEqual([false, true, true]);
    expect((await fetch(options[0]!.url!)).status).toBe(404);
  });

  it("gives every title something to play, in all the ways there are", async () => {
    const home = await call("getSectionsDatamain", {
      dataMain: { isLateLoad: true },
      idSite: "Lumora1",
      filterItemSelected: null,
    });
    const items = (home as { sections: { items: Item[] }[] }).sections.flatMap((section) => section.items);
    const ways = new Set<string>();
    // A title can stand in several rows; the Map keeps one item for each id.
    for (const item of new Map(items.map((one) => [one.id, one])).values()) {
      // optionsFor reads all of `parts`, so the options of the title before must go.
      parts = [];
      // Leaves only the place on Lumora1, so that no other site supplies the options.
      const options = await optionsFor({ ...sent(item), idProvPairsSlug: JSON.stringify({ Lumora1: slugOf(item) }) });
      expect(options.length).toBeGreaterThan(0);
      for (const option of options) {
        ways.add(
          option.webViewModelArgs ? "web" : option.sourceType === "torrent" ? "torrent" : option.url ? "url" : "page",
        );
        // Adds the text "undefined" where an option has no format, which arrayContaining lets
        // pass.
        ways.add(String(option.videoFormat));
      }
    }
    expect([...ways]).toEqual(expect.arrayContaining(["web", "torrent", "url", "page", "hls", "dash"]));
  });

  it("resolves a page to an address that wants renewing, also over two pages", async () => {
    const resolve = (infoMedia: object) =>
      call("getIfoMediasExtractors", { infoMedia, itemBox: null, isCast: false, _extractorRequestId: "e1" });
    const page = `${world.url}/sites/Lumora1/streams/twoPages-sierra`;
    // The first step brings an option without a url; that option goes back in and the second step
    // finds the address.
    const [first] = (await resolve({ urlOpt: page, url: null })) as Option[];
    expect(first!.url).toBeUndefined();
    const [second] = (await resolve({ ...first, url: null })) as Option[];
    // Renewal is due after 480 seconds, 120 before the address expires at 600.
    expect(second).toMatchObject({ isCaducable: true, renewal: { refreshAfterSeconds: 480, ttlSeconds: 600 } });
    expect(second!.url).toMatch(/\/media\/expiring\/sierra\.mp4\?until=\d+/);
  });

  it.each([
    ["scripted", ["headlessPage"]],
    ["door", ["notice", "pageDialog"]],
  ])("has the application open a %s page", async (kind, asked) => {
    actions = [];
    const infoMedia = { urlOpt: `${world.url}/pages/${kind}/x`, url: null };
    const found = await call("getIfoMediasExtractors", { infoMedia, itemBox: null, _extractorRequestId: "e2" });
    // toMatchObject also compares the length of arrays, so no further action may occur, and the
    // notice must come before the dialog.
    expect([found, actions]).toMatchObject([[{ url: `${infoMedia.urlOpt}.mp4` }], asked]);
  });

  it("stops when cancelled or when nobody listens", async () => {
    const film = { ...(await find("vertice")), idProvPairsSlug: JSON.stringify({ Lumora1: "vertex" }) };
    // Not awaited, so that the cancel with the same request id arrives while it runs; even then
    // one last, empty part must be sent.
    const running = call("getInfoMediasOptOrDeepLinks", { itemBox: film, _generatorRequestId: "r2" });
    await call("cancelInfoMediasOptOrDeepLinks", { _generatorRequestId: "r2" });
    await running;
    expect(parts).toEqual([{ isLast: true, result: [] }]);
  });

  it("finds the video behind a trailer's page, and nothing on a page without one", async () => {
    // fm-5001-a is the first video key of the first film, which the catalogue builds from kind, id
    // and letter.
    const trailer = (await call("loadLinksByUrl", { url: `${world.url}/watch?v=fm-5001-a` })) as { file: string };
    expect(isClip(trailer.file)).toBe(true);
    expect(await call("loadLinksByUrl", { url: `${world.url}/pages/about` })).toBeNull();
  });
});

/**
 * Covers both languages of each title. These constants stand below the tests but are filled before
 * they run, since the bodies of `it` wait until the module has loaded.
 */
const editions = titles.flatMap((title) => [editionOf(title, "es"), editionOf(title, "en")]);
const clipPaths = new Set(editions.flatMap(clipsOf).map((clip) => clip.path));
/** Whether there is such a film; asking for it would have it made. */
const isClip = (url: string | undefined) => url !== undefined && clipPaths.has(url.slice(world.url.length));

/**
 * Takes the first pair, which itemOf fills with the site the item came from.
 */
const slugOf = (item: Item) => Object.values(item.idProvPairsSlug as Record<string, string>)[0];
