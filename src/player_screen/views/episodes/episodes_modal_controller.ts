/*
 * Holds the seasons of a series for a sheet with tabs and loads the episodes of a season when its
 * tab is chosen. The constructor starts the loading, which ends with either the tabs or a text in
 * failure. Labels and episodes are stored in the order of the series, and turned round on the way
 * out when the viewer wants the newest first. Tabs therefore count in screen order and everything
 * else in series order, with #positionOf between them.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../../services/registry.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { ItemBox } from "../../../shared/messages/index.ts";
import { pick, TabController } from "../../../ui_kit/index.ts";
import { type SeriesEpisodeContext, type SeriesEpisodes, seasonPositionOf } from "../../title/series_episodes.ts";

interface ShownSeason {
  readonly label: string;
  /** In the order on the screen; empty as long as there are none. */
  readonly episodes: readonly ItemBox[];
  /**
   * True while this season is being asked for, whatever the others do.
   */
  readonly isLoading: boolean;
}

type Loaded = { readonly context: SeriesEpisodeContext; readonly tabs: TabController };

/** The seasons of the series that plays, of which one shows at a time. */
export class EpisodesModalController {
  readonly #series: SeriesEpisodes;
  /**
   * Read once, so that the order can't change under tabs that were numbered by it.
   */
  readonly #isAscending = find("appStateController").episodeOrderAscending.peek();
  readonly #loaded = signal<Loaded | null>(null);
  readonly #failure = signal<string | null>(null);
  /**
   * Positions in the series, not tabs, of the seasons that are being asked for. The set is
   * replaced and not altered, since a signal tells its readers of a new value, not of a change
   * inside the old one.
   */
  readonly #awaited = signal<ReadonlySet<number>>(new Set());

  /** Why there are no seasons. */
  readonly failure: ReadonlySignal<string | null> = this.#failure;

  constructor(series: SeriesEpisodes, playing: ItemBox | null) {
    this.#series = series;
    // Not awaited: until it is done, tabs and season are null and labels is empty.
    void this.#load(playing);
  }

  /** One for each season; null as long as they aren't known. */
  get tabs(): TabController | null {
    return this.#loaded.value?.tabs ?? null;
  }

  get labels(): readonly string[] {
    const labels = this.#loaded.value?.context.seasons.labels ?? [];
    return this.#inOrder(labels);
  }

  /** The one whose tab is chosen. */
  get season(): ShownSeason | null {
    if (!this.#loaded.value) return null;
    const { context, tabs } = this.#loaded.value;
    const position = this.#positionOf(tabs.index.value, context);
    const episodes = context.seasons.ranges[position]?.episodes ?? [];
    return {
      label: context.seasons.labels[position] ?? "",
      episodes: this.#inOrder(episodes),
      isLoading: this.#awaited.value.has(position),
    };
  }

  /** The chosen season; again after it gave nothing. */
  async loadSeason(): Promise<void> {
    const loaded = this.#loaded.peek();
    if (!loaded) return;
    const { context, tabs } = loaded;
    const position = this.#positionOf(tabs.index.peek(), context);
    // A season that is on its way or already has episodes isn't asked for again. One that came
    // back empty or failed passes, which is how a retry works.
    if (this.#awaited.peek().has(position) || context.seasons.ranges[position]?.episodes.length) return;
    this.#awaited.value = new Set([...this.#awaited.peek(), position]);
    try {
      await this.#series.loadSeasonEpisodes(context, position);
    } catch (error) {
      log(`No se pudieron cargar los episodios de la temporada ${position}: ${errorText(error)}`);
    }
    // Filtered from the present set and not from the one before the wait, because other seasons
    // may have been added or finished since. This change also makes readers of season look again,
    // as #loaded itself stays the same.
    this.#awaited.value = new Set([...this.#awaited.peek()].filter((other) => other !== position));
  }

  dispose(): void {
    this.#loaded.peek()?.tabs.dispose();
  }

  async #load(playing: ItemBox | null): Promise<void> {
    if (!playing) {
      this.#failure.value = pick("No se pudo identificar el episodio actual.", "The episode is not known.");
      return;
    }
    try {
      const context = await this.#series.loadSeriesContext(playing);
      const { labels } = context.seasons;
      if (labels.length === 0) {
        this.#failure.value = pick("No se encontraron temporadas para esta serie.", "This series has no seasons.");
        return;
      }
      const position = seasonPositionOf(playing, labels);
      // The first tab is that of the season that plays. Of three seasons, position 0 is tab 0 in
      // ascending order and 3 - 1 - 0 = 2 in descending order.
      const tabs = new TabController(labels.length, this.#isAscending ? position : labels.length - 1 - position);
      tabs.onChange(() => void this.loadSeason());
      // Must come before loadSeason, which returns at once while #loaded is null. That call is
      // needed because the tab chosen at the start is given to the constructor, not changed to.
      this.#loaded.value = { context, tabs };
      await this.loadSeason();
    } catch (error) {
      log(`No se pudo inicializar el modal de episodios: ${errorText(error)}`);
      this.#failure.value = failureText(error);
    }
  }

  #inOrder<T>(list: readonly T[]): readonly T[] {
    // toReversed makes a copy, so the list in the shared context keeps the order of the series.
    return this.#isAscending ? list : list.toReversed();
  }

  #positionOf(tab: number, { seasons }: SeriesEpisodeContext): number {
    // The same mirroring as when the first tab is chosen: of three seasons, tab 0 in descending
    // order is position 2.
    return this.#isAscending ? tab : seasons.labels.length - 1 - tab;
  }
}

/**
 * A timeout is told apart because trying again may help; other errors get the general text, and
 * their details go to the log.
 */
function failureText(error: unknown): string {
  const isLate = error instanceof DOMException && error.name === "TimeoutError";
  return isLate
    ? pick("La carga de temporadas tardó demasiado. Intenta nuevamente.", "Loading seasons took too long. Try again.")
    : pick("No fue posible cargar las temporadas.", "The seasons could not be loaded.");
}
