/*
 * Finds the episode before or after a given one by walking a list of labels, each a season or a
 * part of one. A query first loads the series once, then picks the label that holds the episode
 * and fetches that label's episodes. Both results are kept in the instance, so later queries reuse
 * them, and one instance must serve a single series only.
 */
import { find } from "../../services/registry.ts";
import { episodeAsSeriesItem, sameItemOrEpisode } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { findRangeForQuery } from "../../shared/seasons/episode_query.ts";
import { SeasonRanges, setSeasonRanges } from "../../shared/seasons/season_ranges.ts";

export interface EpisodeSteps {
  readonly hasPrevious: boolean;
  readonly hasNext: boolean;
}

const limitMs = 15_000;

/** The episodes around those of one series that are watched; its seasons are asked for once. */
export class NeighbourEpisodes {
  readonly #catalogue = find("catalogueSearchService");
  #series: Promise<{ item: ItemBox; seasons: SeasonRanges }> | null = null;

  /** The one before (-1) or after (1), also in another season; null when there is none. Fails without an answer. */
  async find(episode: ItemBox, step: -1 | 1): Promise<ItemBox | null> {
    const { episodes, at, label } = await this.#placeOf(episode);
    if (at < 0) return null;
    // Past either end of the list the neighbouring label is read, from its first episode going
    // forward and its last going back. A label outside the range yields an empty list, and so
    // null.
    return episodes[at + step] ?? (await this.#episodesOf(label + step)).at(step === 1 ? 0 : -1) ?? null;
  }

  async stepsFrom(episode: ItemBox): Promise<EpisodeSteps> {
    const { episodes, at, label, labelCount } = await this.#placeOf(episode);
    // Judged from the position and the number of labels, so no neighbouring label is fetched. With
    // `at` -1 both are false.
    return {
      hasPrevious: at > 0 || (at === 0 && label > 0),
      hasNext: at >= 0 && (at < episodes.length - 1 || label < labelCount - 1),
    };
  }

  async #placeOf(episode: ItemBox) {
    // The promise itself is stored, so calls that overlap share one request. A failure clears it,
    // and the next call tries again.
    this.#series ??= this.#load(episodeAsSeriesItem(episode)).catch((error) => {
      this.#series = null;
      throw error;
    });
    const { labels } = (await this.#series).seasons;
    const query = { season: episode.season, episode: episode.episode ?? 0 };
    const label = findRangeForQuery(0, labels, query) ?? 0;
    const episodes = await this.#episodesOf(label);
    const at = episodes.findIndex((other) => sameItemOrEpisode(other, episode));
    return { episodes, at, label, labelCount: labels.length };
  }

  async #load(series: ItemBox) {
    const details = await this.#catalogue.fetchDataDetails(series, AbortSignal.timeout(limitMs));
    const item = episodeAsSeriesItem(details?.itemBox ?? series);
    const known = (details?.pages ?? []).map(String).filter(Boolean);
    const labels =
      known.length > 0 ? known : await this.#catalogue.fetchSeasonsFromProvider(0, item, AbortSignal.timeout(limitMs));
    const seasons = new SeasonRanges();
    setSeasonRanges(seasons, labels);
    return { item, seasons };
  }

  async #episodesOf(label: number): Promise<readonly ItemBox[]> {
    const { item, seasons } = (await this.#series)!;
    const range = seasons.ranges[label];
    if (!range) return [];
    // An empty range means not fetched yet. The page index can differ from the label, since the
    // site's order may.
    if (range.episodes.length === 0) {
      const page = seasons.pageIndexes[label]!;
      range.episodes = await this.#catalogue.fetchPageEpisodes(page, 0, item, AbortSignal.timeout(limitMs));
    }
    return range.episodes;
  }
}
