import { computed, effect, type ReadonlySignal, type Signal, signal } from "@preact/signals";
import type { ItemBoxPage } from "../../app_state/app_state_controller.ts";
import { find } from "../../services/registry.ts";
import { episodeProviders } from "../../shared/items/index.ts";
import { log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { episodeMatchesQuery, findRangeForQuery, parseEpisodeQuery } from "../../shared/seasons/episode_query.ts";
import { SeasonRanges, setSeasonRanges } from "../../shared/seasons/season_ranges.ts";
import { TabController } from "../../ui_kit/index.ts";

const limitMs = 15_000;

interface SeasonsOptions {
  /** The series as its provider describes it. */
  readonly page: ItemBoxPage;
  /** The order of seasons and episodes; the caller decides who shares it. */
  readonly ascending: Signal<boolean>;
  /** False while another page lies over the one that shows these seasons. */
  readonly isFront: ReadonlySignal<boolean>;
}

/** The seasons of one opened series, of which one label shows at a time. */
export class SeasonsEpisodesController {
  readonly #appState = find("appStateController");
  readonly #catalogue = find("catalogueSearchService");
  readonly #item: ItemBox | null;
  /** The sites that offer the series. */
  readonly servers: readonly string[];
  readonly #titleServers: readonly SeasonRanges[];
  readonly ascending: ReadonlySignal<boolean>;
  readonly #ascending: Signal<boolean>;

  readonly #selectedServer = signal(-1);
  readonly #selectedLabel = signal(0);
  readonly #loading = signal(true);
  readonly #searchText = signal("");
  readonly #rangeTabs = signal<TabController | null>(null);
  /** A newer request overtakes this one. */
  #request = new AbortController();
  #isClosed = false;
  readonly #stops: readonly (() => void)[];

  constructor({ page, ascending, isFront }: SeasonsOptions) {
    this.#item = page.itemBox;
    this.#ascending = ascending;
    this.ascending = ascending;
    this.servers = episodeProviders(page.itemBox);
    this.#titleServers = this.servers.map(() => new SeasonRanges());
    const labels = (page.pages ?? []).map(String);
    // They came with the details: the first site needs no request.
    if (page.itemBox?.idSite && this.#titleServers[0]) setSeasonRanges(this.#titleServers[0], labels);
    this.#stops = [
      effect(() => {
        if (!isFront.value) return;
        this.#appState.titleServers = this.#titleServers;
        this.#appState.selectedServer = Math.max(0, this.#selectedServer.value);
      }),
      // The order may be changed from outside too; the same label stays selected.
      ascending.subscribe(() => this.#rangeTabs.peek()?.animateTo(this.#positionOf(this.#selectedLabel.peek()))),
    ];
    void this.loadSeasons(0);
  }

  /** In `servers`; -1 as long as no seasons were asked for. */
  get selectedServer(): ReadonlySignal<number> {
    return this.#selectedServer;
  }

  /** The place of the shown label in the site's `SeasonRanges`, whatever the order on the screen. */
  get selectedLabel(): ReadonlySignal<number> {
    return this.#selectedLabel;
  }

  get loading(): ReadonlySignal<boolean> {
    return this.#loading;
  }

  /** As it stands in the search field. */
  get searchText(): ReadonlySignal<string> {
    return this.#searchText;
  }

  readonly query: ReadonlySignal<string> = computed(() => this.#searchText.value.trim());

  /** One tab for each label, in the order on the screen; null as long as there are none. */
  get rangeTabs(): ReadonlySignal<TabController | null> {
    return this.#rangeTabs;
  }

  /** In the order on the screen, each with its place in the site's `SeasonRanges`. */
  readonly labels = computed(() => {
    const labels = this.#seasons?.labels.map((text, index) => ({ text, index })) ?? [];
    return this.#ascending.value ? labels : labels.reverse();
  });

  /** The shown label's, in the chosen order, as far as the search lets them pass. */
  readonly episodes: ReadonlySignal<readonly ItemBox[]> = computed(() => {
    const found = this.#loadedEpisodes.filter((episode) => episodeMatchesQuery(episode, this.query.value));
    return this.#ascending.value ? found : found.reverse();
  });

  /** The search leaves nothing of the shown label. */
  readonly isNothingFound = computed(() => this.episodes.value.length === 0 && this.#loadedEpisodes.length > 0);

  /** Shows the seasons of a site; again after it gave none. */
  async loadSeasons(server: number): Promise<void> {
    const seasons = this.#titleServers[server];
    if (this.#isClosed || !this.#item || !seasons) {
      this.#loading.value = false;
      return;
    }
    this.#selectedServer.value = server;
    for (const range of seasons.ranges) range.episodes = [];
    if (seasons.labels.length === 0) {
      this.#showTabs(0);
      const item = this.#item;
      const labels = await this.#ask("seasons", (signal) =>
        this.#catalogue.fetchSeasonsFromProvider(server, item, signal),
      );
      if (!labels) return;
      setSeasonRanges(seasons, labels);
    }
    const count = seasons.labels.length;
    this.#showTabs(count);
    if (count === 0) this.#loading.value = false;
    else await this.loadEpisodes(this.#ascending.value ? 0 : count - 1);
  }

  /** Shows a label; its episodes are asked for when they aren't there yet. */
  async loadEpisodes(label: number): Promise<void> {
    const range = this.#seasons?.ranges[label];
    if (this.#isClosed || !this.#item || !range) return;
    this.#selectedLabel.value = label;
    this.#rangeTabs.value?.animateTo(this.#positionOf(label));
    if (range.episodes.length > 0) {
      this.#request.abort();
      this.#loading.value = false;
      return;
    }
    const [item, server] = [this.#item, this.#selectedServer.value];
    const pageIndex = this.#seasons!.pageIndexes[label]!;
    const episodes = await this.#ask("episodes", (signal) =>
      this.#catalogue.fetchPageEpisodes(pageIndex, server, item, signal),
    );
    if (!episodes) return;
    range.episodes = episodes;
    this.#loading.value = false;
  }

  sortEpisodes(order: "asc" | "desc"): void {
    this.#ascending.value = order === "asc";
  }

  setEpisodeQuery(text: string): void {
    this.#searchText.value = text;
  }

  /** Moves to the label of an episode that is asked for by number; words of a title only filter. */
  async submitEpisodeQuery(text: string): Promise<void> {
    this.setEpisodeQuery(text);
    const query = parseEpisodeQuery(text);
    const target = query && findRangeForQuery(this.#selectedLabel.value, this.#seasons?.labels ?? [], query);
    if (target !== null) await this.loadEpisodes(target);
  }

  clearEpisodeSearch(): void {
    this.setEpisodeQuery("");
  }

  dispose(): void {
    this.#isClosed = true;
    this.#request.abort();
    for (const stop of this.#stops) stop();
    this.#rangeTabs.value?.dispose();
    if (this.#appState.titleServers === this.#titleServers) this.#appState.titleServers = [];
  }

  get #seasons(): SeasonRanges | undefined {
    return this.#titleServers[this.#selectedServer.value];
  }

  get #loadedEpisodes(): readonly ItemBox[] {
    return this.#seasons?.ranges[this.#selectedLabel.value]?.episodes ?? [];
  }

  /** Of a label on the screen, and of a place on the screen among the labels. */
  #positionOf(label: number): number {
    return this.#ascending.peek() ? label : (this.#seasons?.labels.length ?? 0) - 1 - label;
  }

  #showTabs(count: number): void {
    this.#rangeTabs.value?.dispose();
    const tabs = count > 0 ? new TabController(count) : null;
    tabs?.onChange(() => {
      const label = this.#positionOf(tabs.index.value);
      if (label !== this.#selectedLabel.value) void this.loadEpisodes(label);
    });
    this.#rangeTabs.value = tabs;
  }

  /** Begins to load. Null when the answer isn't wanted any more; empty when there is none in time. */
  async #ask<T>(what: string, request: (signal: AbortSignal) => Promise<T[]>): Promise<T[] | null> {
    this.#request.abort();
    this.#request = new AbortController();
    const overtaken = this.#request.signal;
    this.#loading.value = true;
    const late = AbortSignal.timeout(limitMs);
    const answer = await request(AbortSignal.any([overtaken, late]));
    if (overtaken.aborted) return null;
    if (late.aborted) {
      log(`Loading ${what} for ${this.servers[this.#selectedServer.value]} timed out after ${limitMs / 1000}s.`);
    }
    return answer;
  }
}
