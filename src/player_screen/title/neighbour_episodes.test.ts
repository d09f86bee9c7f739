/*
 * Checks the search for neighbouring episodes together with the real `SeriesEpisodes`, against a
 * catalogue made of two small tables. The first test lets everything be fetched; the second gives
 * the season as already loaded and expects no request. `requests` counts the calls for a series'
 * details, not those for its episode pages.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { put, removeAll } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { SeasonRanges, setSeasonRanges } from "../../shared/seasons/season_ranges.ts";
import { NeighbourEpisodeResolver } from "./neighbour_episodes.ts";
import { SeriesEpisodes } from "./series_episodes.ts";

/** As a site delivers them: in its own order, and long seasons in parts. */
const pages = ["2", "1 · Episodios 3-4", "1 · Episodios 1-2"];
/**
 * By index in `pages`: page 2 holds episodes 1 and 2 of season 1, although they come first in
 * viewing order.
 */
const numbers = [[1], [3, 4], [1, 2]];
let requests = 0;
/**
 * Shared by the tests and not emptied between them: the second one fills it, so the first has to
 * run before.
 */
const state = { currentTitle: null as unknown, titleServers: [] as SeasonRanges[], selectedServer: 0 };

const episode = (season: number, number: number) =>
  ItemBox.make({
    id: `show-${season}x${number}`,
    title: `E${number}`,
    updatedAt: 0,
    idProvPairsSlug: "{}",
    type: "episode",
    season,
    episode: number,
  });

beforeEach(() => {
  requests = 0;
  // Needed before `new SeriesEpisodes()`, which looks both services up when it is made.
  put("appStateController", state as never);
  put("catalogueSearchService", {
    async fetchDataDetails(itemBox: ItemBox) {
      requests++;
      return { itemBox, pages };
    },
    fetchPageEpisodes: async (page: number) => numbers[page]!.map((number) => episode(page === 0 ? 2 : 1, number)),
  } as never);
});
afterEach(removeAll);

test("the episodes before and after are found across parts and seasons, and the series is asked for once", async () => {
  const neighbours = new NeighbourEpisodeResolver(new SeriesEpisodes());
  const around = async (season: number, number: number) => {
    const found = [];
    for (const step of [-1, 1] as const)
      found.push((await neighbours.resolveNeighbour(episode(season, number), step))?.id ?? null);
    return found;
  };
  expect(await around(1, 1)).toEqual([null, "show-1x2"]);
  expect(await around(1, 2)).toEqual(["show-1x1", "show-1x3"]);
  // Episode 4 ends the part 3-4, so the next is the first of the following label, season 2.
  expect(await around(1, 4)).toEqual(["show-1x3", "show-2x1"]);
  expect(await around(2, 1)).toEqual(["show-1x4", null]);
  expect(await neighbours.neighbourSteps(episode(1, 1))).toEqual({ hasPrevious: false, hasNext: true });
  expect(await neighbours.neighbourSteps(episode(2, 1))).toEqual({ hasPrevious: true, hasNext: false });
  // Ten lookups share one `SeriesEpisodes`, which remembers the series.
  expect(requests).toBe(1);
});

test("the seasons that the series' own page shows are taken as they are", async () => {
  const seasons = new SeasonRanges();
  setSeasonRanges(seasons, ["1"]);
  seasons.ranges[0]!.episodes = [episode(1, 1), episode(1, 2)];
  Object.assign(state, { currentTitle: { itemBox: episode(1, 1), pages: null }, titleServers: [seasons] });
  const neighbours = new NeighbourEpisodeResolver(new SeriesEpisodes());
  expect((await neighbours.resolveNeighbour(episode(1, 1), 1))?.id).toBe("show-1x2");
  // There is no second label, so the step past the first finds an empty season.
  expect(await neighbours.resolveNeighbour(episode(1, 2), 1)).toBeNull();
  expect(requests).toBe(0);
});
