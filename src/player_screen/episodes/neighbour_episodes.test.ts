import { afterEach, beforeEach, expect, test } from "vitest";
import { put, remove } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { NeighbourEpisodes } from "./neighbour_episodes.ts";

/** As a site delivers them: in its own order, and long seasons in parts. */
const pages = ["2", "1 · Episodios 3-4", "1 · Episodios 1-2"];
/**
 * Episode numbers by page index: page 0 is season 2, pages 1 and 2 are the later and earlier
 * halves of season 1.
 */
const numbers = [[1], [3, 4], [1, 2]];
let requests = 0;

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
  put("catalogueSearchService", {
    async fetchDataDetails(itemBox: ItemBox) {
      // Counts the requests for the series only, not those for its pages.
      requests++;
      return { itemBox, pages };
    },
    fetchPageEpisodes: async (page: number) => numbers[page]!.map((number) => episode(page === 0 ? 2 : 1, number)),
  } as never);
});
afterEach(() => remove("catalogueSearchService"));

test("the episodes before and after are found across parts and seasons, and the series is asked for once", async () => {
  const neighbours = new NeighbourEpisodes();
  const around = async (season: number, number: number) => {
    const found = [];
    for (const step of [-1, 1] as const) found.push((await neighbours.find(episode(season, number), step))?.id ?? null);
    return found;
  };
  expect(await around(1, 1)).toEqual([null, "show-1x2"]);
  expect(await around(1, 2)).toEqual(["show-1x1", "show-1x3"]);
  // Episode 4 ends its part, so the next one comes from season 2, which the site lists first.
  expect(await around(1, 4)).toEqual(["show-1x3", "show-2x1"]);
  expect(await around(2, 1)).toEqual(["show-1x4", null]);
  expect(await neighbours.stepsFrom(episode(1, 1))).toEqual({ hasPrevious: false, hasNext: true });
  expect(await neighbours.stepsFrom(episode(2, 1))).toEqual({ hasPrevious: true, hasNext: false });
  // Six episodes were asked about, yet the series was fetched once.
  expect(requests).toBe(1);
});
