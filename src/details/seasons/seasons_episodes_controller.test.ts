/*
 * Checks how the seasons controller orders labels, loads episodes, searches and shares the app's
 * state. The engine is scripted: the labels come at once, while requests for episodes stay pending
 * until a test answers them, so the tests decide which answer comes first. Services are started
 * before each test, because the controller looks them up when it is made. The order signal is
 * shared by the controllers of a test, as two open pages would share it.
 */
import { signal } from "@preact/signals";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { ScriptedEngine } from "../../content_engine/testing/scripted_engine.ts";
import { find } from "../../services/registry.ts";
import { itemBoxToJson } from "../../shared/items/index.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { SeasonsEpisodesController } from "./seasons_episodes_controller.ts";

/**
 * With `idSite` set, labels handed over in `pages` are used without a request for the seasons.
 */
const series = ItemBox.make({
  id: "s",
  title: "Azafrán",
  type: "tv",
  updatedAt: 0,
  idProvPairsSlug: '{"Lumora1":"azafran"}',
  idSite: "Lumora1",
});
/**
 * In the engine's order, which is the reverse of the ascending one on the screen. A label's place
 * here is the page number under which its episodes are asked for.
 */
const delivered = ["2 · Episodios 1-20", "1 · Episodios 51-62", "1 · Episodios 1-50"];
/**
 * Page numbers, not tab positions: `partA` is page 2 but the first tab in ascending order.
 */
const [season2, partB, partA] = [0, 1, 2];

let services: RunningServices;
let engine: ScriptedEngine;
/** Pending answers to "getPageEpisodes", by the page asked for. */
let answers: Map<number, PromiseWithResolvers<unknown>>;
/**
 * Lives longer than one test and is written by the controllers, so it is set back before each.
 */
const ascending = signal(true);

beforeEach(async () => {
  answers = new Map();
  ascending.value = true;
  engine = new ScriptedEngine({
    getSeasonsFromProvider: () => delivered,
    getPageEpisodes: ({ indexPage }: { indexPage: number }) => {
      // A repeated request for a page replaces the earlier entry, so an answer goes to the latest
      // one.
      answers.set(indexPage, Promise.withResolvers());
      return answers.get(indexPage)!.promise;
    },
  });
  services = await startServices({ handlers: engine.handlers });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await services.close();
});

/**
 * Passing null for `pages` makes the controller ask the engine for the labels.
 */
function open({ item = series, pages = delivered as string[] | null, isFront = signal(true) } = {}) {
  return new SeasonsEpisodesController({ page: { itemBox: item, pages }, ascending, isFront });
}

async function answer(page: number, numbers: number[]) {
  // The request goes out some time after the call that causes it; without this wait there might be
  // nothing to resolve yet.
  await vi.waitFor(() => expect(answers.has(page)).toBe(true));
  const season = page === season2 ? 2 : 1;
  const episodes = numbers.map((episode) => ({ ...series, id: `${page} ${episode}`, season, episode }));
  answers.get(page)!.resolve(episodes.map((episode) => itemBoxToJson({ ...episode, type: "episode" })));
}

const shown = (seasons: SeasonsEpisodesController) => ({
  tabs: seasons.labels.value.map(({ text }) => text),
  tab: seasons.rangeTabs.value?.index.value,
  episodes: seasons.episodes.value.map(({ episode }) => episode),
});

test("Labels that came with the details are put in order; the order can be turned round; a search finds its label", async () => {
  const seasons = open();
  await answer(partA, [1, 2, 3]);
  await vi.waitFor(() => expect(seasons.loading.value).toBe(false));
  const inOrder = delivered.toReversed();
  expect(shown(seasons)).toEqual({ tabs: inOrder, tab: 0, episodes: [1, 2, 3] });
  // The labels that came along were enough.
  expect(engine.countOf("getSeasonsFromProvider")).toBe(0);

  seasons.sortEpisodes("desc");
  // The same label stays selected and only its tab moves, from 0 to 3 − 1 − 0 = 2; the loaded
  // episodes are turned round without a request.
  expect(shown(seasons)).toEqual({ tabs: delivered, tab: 2, episodes: [3, 2, 1] });
  seasons.sortEpisodes("asc");

  // Not awaited, because it can't finish before the answer on the next line. Episode 55 lies in
  // 51-62, so the search moves to `partB`.
  void seasons.submitEpisodeQuery(" E55 ");
  await answer(partB, [54, 55, 56]);
  await vi.waitFor(() => expect(shown(seasons)).toEqual({ tabs: inOrder, tab: 1, episodes: [55] }));
  seasons.clearEpisodeSearch();
  expect(shown(seasons).episodes).toEqual([54, 55, 56]);
  // One request for each of the two labels shown; sorting and clearing the search asked for
  // nothing.
  expect(engine.countOf("getPageEpisodes")).toBe(2);
  seasons.dispose();
});

test("The label tapped last stays, whichever answers last; one that gave nothing in time is asked for again", async () => {
  const seasons = open({ pages: null });
  await answer(partA, [1]);
  await vi.waitFor(() => expect(seasons.loading.value).toBe(false));

  const tabs = seasons.rangeTabs.value!;
  tabs.animateTo(1);
  await vi.waitFor(() => expect(answers.has(partB)).toBe(true));
  tabs.animateTo(2);
  await answer(season2, [7]);
  await vi.waitFor(() => expect(seasons.loading.value).toBe(false));
  // This answer belongs to a request that the second tap has overtaken, so it must neither show
  // nor move the tab.
  await answer(partB, [51]);
  expect(shown(seasons)).toMatchObject({ tab: 2, episodes: [7] });

  const limit = new AbortController();
  // The next time limit becomes a signal that the test aborts itself, which spares a wait of 15
  // seconds. It has to be in place before the tap that starts the request.
  vi.spyOn(AbortSignal, "timeout").mockReturnValueOnce(limit.signal);
  // Forgets the earlier request for `partB`, or the wait below would be content with that one.
  answers.clear();
  tabs.animateTo(1);
  await vi.waitFor(() => expect(answers.has(partB)).toBe(true));
  limit.abort();
  await vi.waitFor(() => expect(seasons.loading.value).toBe(false));
  tabs.animateTo(0);
  // Holds at once, without waiting, because the first label still has its episodes.
  expect(shown(seasons)).toMatchObject({ tab: 0, episodes: [1] });
  answers.clear();
  tabs.animateTo(1);
  await answer(partB, [52]);
  await vi.waitFor(() => expect(shown(seasons)).toMatchObject({ tab: 1, episodes: [52] }));
  // The label that timed out stayed empty, so it is asked for again, and nothing else is.
  expect([...answers.keys()]).toEqual([partB]);
  seasons.dispose();
});

test("A series keeps its seasons under those of a recommendation, and is the current one again on the way back", async () => {
  const state = find("appStateController");
  const isBelowInFront = signal(true);
  const below = open({ isFront: isBelowInFront });
  await answer(partA, [1, 2]);
  await vi.waitFor(() => expect(below.loading.value).toBe(false));
  // Kept to compare by identity further down: the same list must come back, not an equal one.
  const own = state.titleServers;

  isBelowInFront.value = false;
  const above = open({ item: { ...series, id: "other" }, pages: ["9"] });
  // Holds right after the constructor, since its effect runs at once and puts the new page's
  // seasons in the state.
  expect(state.titleServers[0]!.labels).toEqual(["9"]);
  // The order is changed while the lower page is covered; it must still show it on the way back.
  ascending.value = false;

  // The lower page takes the state back before the upper one is disposed. `dispose` empties the
  // state only while it still holds its own list, so the lower page's stays.
  isBelowInFront.value = true;
  above.dispose();
  expect(state.titleServers).toBe(own);
  expect(shown(below)).toEqual({ tabs: delivered, tab: 2, episodes: [2, 1] });
  below.dispose();
  expect(state.titleServers).toEqual([]);
});

test("A series without a site asks for nothing", () => {
  const seasons = open({ item: { ...series, idSite: null, idProvPairsSlug: "{}" } });
  // Without a server `loadSeasons` stops at its first test and ends loading, so the view isn't
  // left with a progress ring.
  expect([seasons.servers, seasons.loading.value, seasons.rangeTabs.value]).toEqual([[], false, null]);
  expect(engine.calls).toEqual([]);
  seasons.dispose();
});
