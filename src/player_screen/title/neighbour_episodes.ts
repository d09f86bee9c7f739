/*
 * Finds an episode's place as the position of a season label plus an index in that label's list,
 * then steps from there. A step that leaves the list goes on in the label next to it; the series
 * and its lists come from `SeriesEpisodes`, which keeps them between calls.
 */
import { sameItemOrEpisode } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { type SeriesEpisodes, seasonPositionOf } from "./series_episodes.ts";

export interface EpisodeSteps {
  readonly hasPrevious: boolean;
  readonly hasNext: boolean;
}

/** The episodes before and after one, also in another season. Both operations fail when the series can't be had. */
export class NeighbourEpisodeResolver {
  readonly #series: SeriesEpisodes;

  constructor(series: SeriesEpisodes) {
    this.#series = series;
  }

  /** Null when there is none. */
  async resolveNeighbour(episode: ItemBox, direction: -1 | 1): Promise<ItemBox | null> {
    const { context, position, episodes, at } = await this.#placeOf(episode);
    // Happens when the list doesn't hold the episode, such as when no label matched and position 0
    // was taken.
    if (at < 0) return null;
    const neighbour = episodes[at + direction];
    if (neighbour) return neighbour;
    // Before the first label or after the last, the list is empty and `at` gives undefined, hence
    // null.
    const season = await this.#series.loadSeasonEpisodes(context, position + direction);
    return season.at(direction === 1 ? 0 : -1) ?? null;
  }

  async neighbourSteps(episode: ItemBox): Promise<EpisodeSteps> {
    const { context, position, episodes, at } = await this.#placeOf(episode);
    // Judged by the labels, without loading another season: the last episode at position 0 of 3
    // has a next one because 0 < 2.
    return {
      hasPrevious: at > 0 || (at === 0 && position > 0),
      hasNext: at >= 0 && (at < episodes.length - 1 || position < context.seasons.labels.length - 1),
    };
  }

  async #placeOf(episode: ItemBox) {
    const context = await this.#series.loadSeriesContext(episode);
    const position = seasonPositionOf(episode, context.seasons.labels);
    const episodes = await this.#series.loadSeasonEpisodes(context, position);
    return { context, position, episodes, at: episodes.findIndex((other) => sameItemOrEpisode(other, episode)) };
  }
}
