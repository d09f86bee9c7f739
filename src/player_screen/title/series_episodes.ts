import { find } from "../../services/registry.ts";
import { episodeAsSeriesItem, sameTitle } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { findRangeForQuery } from "../../shared/seasons/episode_query.ts";
import { SeasonRanges, setSeasonRanges } from "../../shared/seasons/season_ranges.ts";

const limitMs = 15_000;

/** A series as one of its sites offers it. */
export interface SeriesEpisodeContext {
  readonly item: ItemBox;
  /** The site's place among those of the series. */
  readonly server: number;
  readonly seasons: SeasonRanges;
}

/** The seasons of the series that is watched; each is asked for once. Requests without an answer fail after 15 s. */
export class SeriesEpisodes {
  readonly #catalogue = find("catalogueSearchService");
  readonly #state = find("appStateController");
  #loaded: { readonly of: ItemBox; readonly context: Promise<SeriesEpisodeContext> } | null = null;

  async loadSeriesContext(episode: ItemBox): Promise<SeriesEpisodeContext> {
    const shown = this.#shownOnItsPage(episode);
    if (shown) return shown;
    if (!this.#loaded || !sameTitle(this.#loaded.of, episode)) {
      const loaded = { of: episode, context: this.#load(episodeAsSeriesItem(episode)) };
      this.#loaded = loaded;
      loaded.context.catch(() => {
        if (this.#loaded === loaded) this.#loaded = null;
      });
    }
    return this.#loaded.context;
  }

  /** `position`: of a label. Empty for one that isn't there. */
  async loadSeasonEpisodes(context: SeriesEpisodeContext, position: number): Promise<readonly ItemBox[]> {
    const { item, server, seasons } = context;
    const range = seasons.ranges[position];
    if (!range) return [];
    if (range.episodes.length === 0) {
      const page = seasons.pageIndexes[position]!;
      range.episodes = await inTime((signal) => this.#catalogue.fetchPageEpisodes(page, server, item, signal));
    }
    return range.episodes;
  }

  /** The page of the series has them already. */
  #shownOnItsPage(episode: ItemBox): SeriesEpisodeContext | null {
    const { currentTitle, titleServers, selectedServer } = this.#state;
    const seasons = titleServers[selectedServer];
    const item = currentTitle?.itemBox;
    if (!item || !seasons || seasons.labels.length === 0 || !sameTitle(item, episode)) return null;
    return { item, server: selectedServer, seasons };
  }

  async #load(series: ItemBox): Promise<SeriesEpisodeContext> {
    const details = await inTime((signal) => this.#catalogue.fetchDataDetails(series, signal));
    const item = episodeAsSeriesItem(details?.itemBox ?? series);
    let labels = (details?.pages ?? []).map(String).filter(Boolean);
    if (labels.length === 0) {
      labels = await inTime((signal) => this.#catalogue.fetchSeasonsFromProvider(0, item, signal));
    }
    const seasons = new SeasonRanges();
    setSeasonRanges(seasons, labels);
    return { item, server: 0, seasons };
  }
}

/** The place of the label that holds the episode; 0 when none does. */
export function seasonPositionOf(episode: ItemBox, labels: readonly string[]): number {
  return findRangeForQuery(0, labels, { season: episode.season, episode: episode.episode ?? 0 }) ?? 0;
}

/** The catalogue answers nothing when it is interrupted. */
async function inTime<T>(ask: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const signal = AbortSignal.timeout(limitMs);
  const answer = await ask(signal);
  signal.throwIfAborted();
  return answer;
}
