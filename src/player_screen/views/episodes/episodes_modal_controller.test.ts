/*
 * Checks the seasons behind the episodes sheet: their order, which of them are asked for and when,
 * and the words shown when there are none. SeriesEpisodes is real, while the services beneath it
 * are replaced in the registry before each test. The tests steer those replacements through the
 * variables at the top and read from asked which pages were requested.
 */
import { signal } from "@preact/signals";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { put, removeAll } from "../../../services/registry.ts";
import { ItemBox } from "../../../shared/messages/index.ts";
import { ThemeService } from "../../../ui_kit/index.ts";
import { SeriesEpisodes } from "../../title/series_episodes.ts";
import { EpisodesModalController } from "./episodes_modal_controller.ts";

/**
 * The id carries season and number, so an expected list such as "show-2x1" shows both at once.
 */
const episode = (season: number, number: number) =>
  ItemBox.make({
    id: `show-${season}x${number}`,
    title: "",
    type: "episode",
    updatedAt: 0,
    idProvPairsSlug: "{}",
    ...{ season, episode: number },
  });
const isAscending = signal(true);
/**
 * The page numbers in the order of the requests; emptied after each test.
 */
const asked: number[] = [];
let pages: readonly string[] = [];
/**
 * Called anew for each request, so a test can replace it halfway and decide how the next answer
 * comes.
 */
let fetchPage: (page: number) => Promise<readonly ItemBox[]>;

beforeEach(() => {
  isAscending.value = true;
  pages = ["1", "2", "3"];
  // Pages count from 0 and seasons from 1, so page 1 answers with season 2.
  fetchPage = async (page) => [episode(page + 1, 1), episode(page + 1, 2)];
  put("persistentBox", { set: async () => {} } as never);
  put("themeService", new ThemeService()).setAppLocale("es", false);
  put("appStateController", { episodeOrderAscending: isAscending, currentTitle: null, titleServers: [] } as never);
  put("catalogueSearchService", {
    fetchDataDetails: async (itemBox: ItemBox) => ({ itemBox, pages }),
    fetchSeasonsFromProvider: async () => [],
    fetchPageEpisodes(page: number) {
      asked.push(page);
      return fetchPage(page);
    },
  } as never);
});
afterEach(() => {
  asked.length = 0;
  removeAll();
});

/**
 * The episode that plays is of season 2, so that season should be open at first.
 */
const open = () => new EpisodesModalController(new SeriesEpisodes(), episode(2, 1));
const shown = ({ season }: EpisodesModalController) => season?.episodes.map(({ id }) => id);

test.each<[boolean, labels: string[], tab: number, episodes: string[]]>([
  [true, ["1", "2", "3"], 1, ["show-2x1", "show-2x2"]],
  [false, ["3", "2", "1"], 1, ["show-2x2", "show-2x1"]],
])("begins at the season that plays; in order: %s", async (ascending, labels, tab, episodes) => {
  // Must be set before open, since the controller reads the order once, when it is made.
  isAscending.value = ascending;
  const seasons = open();
  await vi.waitFor(() => expect(shown(seasons)).toEqual(episodes));
  expect(seasons.labels).toEqual(labels);
  // With three seasons the second stands in the middle either way, so both rows expect tab 1. The
  // move to tab 0 tells them apart: season 1 from its first episode, or season 3 from its last.
  expect(seasons.tabs!.index.value).toBe(tab);
  seasons.tabs!.animateTo(0);
  await vi.waitFor(() => expect(shown(seasons)![0]).toBe(ascending ? "show-1x1" : "show-3x2"));
});

test("each season is asked for once, however fast the tabs change, and again when it gave nothing", async () => {
  const seasons = open();
  await vi.waitFor(() => expect(shown(seasons)).toHaveLength(2));
  // An answer held back, so that several requests are under way at the same time.
  const answer = Promise.withResolvers<readonly ItemBox[]>();
  fetchPage = () => answer.promise;
  for (const tab of [2, 0, 2]) seasons.tabs!.animateTo(tab);
  // 1 comes from opening; then 2 and 0 follow the tabs. The second visit to tab 2 adds nothing, as
  // its request is still open. Splice also empties the list.
  expect(asked.splice(0)).toEqual([1, 2, 0]);
  expect(seasons.season!.isLoading).toBe(true);
  seasons.tabs!.animateTo(1);
  // Season 2 is loaded already, so the requests still open for the others don't make it look busy.
  expect(seasons.season!.isLoading).toBe(false);

  // Both waiting seasons share this promise, so both fail; the failure leaves an empty list and no
  // longer counts as loading.
  answer.reject(new Error("gone"));
  seasons.tabs!.animateTo(2);
  await vi.waitFor(() => expect(seasons.season!.isLoading).toBe(false));
  expect(shown(seasons)).toEqual([]);
  fetchPage = async () => [episode(3, 1)];
  // The tab hasn't changed, so the season is asked for directly; an empty one may be tried again.
  await seasons.loadSeason();
  expect(shown(seasons)).toEqual(["show-3x1"]);
});

test("says why there are no seasons", async () => {
  const reasonOf = async (seasons: EpisodesModalController) => {
    await vi.waitFor(() => expect(seasons.failure.value).not.toBeNull());
    return seasons.failure.value;
  };
  expect(await reasonOf(new EpisodesModalController(new SeriesEpisodes(), null))).toContain("identificar el episodio");
  // A series without pages loads without an error but has no labels, which has its own message.
  pages = [];
  expect(await reasonOf(open())).toBe("No se encontraron temporadas para esta serie.");
  put("catalogueSearchService", { fetchDataDetails: () => Promise.reject(new Error("gone")) } as never);
  expect(await reasonOf(open())).toBe("No fue posible cargar las temporadas.");
  // The name alone tells a timeout from other errors, so the message can stay empty.
  const late = new DOMException("", "TimeoutError");
  put("catalogueSearchService", { fetchDataDetails: () => Promise.reject(late) } as never);
  expect(await reasonOf(open())).toContain("tardó demasiado");
});
