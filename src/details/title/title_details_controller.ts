import { computed, effect, type ReadonlySignal, signal } from "@preact/signals";
import type { ItemBoxPage } from "../../app_state/app_state_controller.ts";
import { find, findOrNull } from "../../services/registry.ts";
import { isTorrentSite, itemFromItemBox, providerSetTest } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";
import { NestedScrollController, TabController } from "../../ui_kit/index.ts";

const providerLimitMs = 12_000;

/** The state of one opened title page. It is complete from its first moment, with what the opener knew. */
export class TitleDetailsController {
  readonly #appState = find("appStateController");
  readonly #catalogue = find("catalogueSearchService");
  readonly #store = find("persistentBox");
  readonly #actions = find("mediaActionsService");

  /** As the page was opened; favourites are kept for this one. */
  readonly routeItem: ItemBox;
  /** False while another page lies over this one. */
  readonly isFront: ReadonlySignal<boolean>;

  readonly #page;
  readonly #tmdbDetails;
  readonly #sourcesReady = signal(false);
  readonly #actionBusy = signal(false);
  readonly #tabs;
  readonly #closed = new AbortController();
  readonly #stopPublishing: () => void;
  #isFavoriteBusy = false;
  #providerDetails: Promise<void> | null = null;
  #isEnriching = false;

  readonly isFavorite = signal(false);
  readonly scroll = new NestedScrollController();
  /** The cast session, where there is one. */
  readonly castSession = findOrNull("castSessionController");

  constructor({ item, isFront }: { readonly item: ItemBox; readonly isFront: ReadonlySignal<boolean> }) {
    this.routeItem = item;
    this.isFront = isFront;
    this.#page = signal<ItemBoxPage>({ itemBox: item, pages: null });
    this.#tmdbDetails = signal(itemFromItemBox(item));
    this.#tabs = signal(new TabController(tabCountOf(item)));

    log(`itemArg--> ${item.title}`);
    // After a reload this page may come back below the player, which has a title of its own
    if (isFront.peek()) {
      find("mediaOptionsController").setNowPlaying(item);
      // Those of the page below are no answer for this title; they come back with their page.
      this.#appState.titleServers = [];
      this.#appState.selectedServer = 0;
    }
    this.#stopPublishing = effect(() => {
      if (isFront.value) this.#appState.currentTitle = this.#page.value;
    });
    void this.#loadFavoriteState();
    void this.providerDetailsOnce();
    this.#enrichWithTmdbOnce(item);
  }

  /** The title with its season labels, as the provider describes it; the opener's version until that is known. */
  get page(): ReadonlySignal<ItemBoxPage> {
    return this.#page;
  }

  readonly currentItem: ReadonlySignal<ItemBox> = computed(() => this.#page.value.itemBox ?? this.routeItem);

  /** Never empty: at first made from the opener's version. Its id is -1 for a title that TMDB doesn't know. */
  get tmdbDetails(): ReadonlySignal<Item> {
    return this.#tmdbDetails;
  }

  /** The provider has answered, or won't. */
  get sourcesReady(): ReadonlySignal<boolean> {
    return this.#sourcesReady;
  }

  readonly hasTmdbId: ReadonlySignal<boolean> = computed(() => this.currentItem.value.idTmdb !== null);

  /** Three tabs for a title that TMDB knows, else one. */
  get tabs(): ReadonlySignal<TabController> {
    return this.#tabs;
  }

  /** A tap on play or download is being answered. */
  get actionBusy(): ReadonlySignal<boolean> {
    return this.#actionBusy;
  }

  /** The title belongs to a torrent catalogue: it is played as a whole, without seasons. */
  readonly isTorrentContext: ReadonlySignal<boolean> = computed(() => {
    const sites = [...this.#appState.sites.values()];
    const ids = sites.filter(isTorrentSite).map(({ id }) => id);
    const current = this.#appState.currentSite.value;
    return (
      [this.routeItem, this.currentItem.value].some((item) => providerSetTest(item, ids)) ||
      (current !== null && isTorrentSite(current))
    );
  });

  /** Series are played from their episodes, except those of a torrent catalogue. */
  readonly hasSeasons: ReadonlySignal<boolean> = computed(
    () => this.routeItem.type === "tv" && !this.isTorrentContext.value,
  );

  readonly offersPlay: ReadonlySignal<boolean> = computed(() =>
    this.#appState.isTv ? !this.hasSeasons.value : this.isTorrentContext.value || this.routeItem.type === "movie",
  );

  /** Ends when the provider has answered or its time is over; asks once however often it is called. */
  providerDetailsOnce(): Promise<void> {
    this.#providerDetails ??= this.#loadProviderDetails();
    return this.#providerDetails;
  }

  async toggleFavorite(): Promise<void> {
    if (this.#isFavoriteBusy) return;
    this.#isFavoriteBusy = true;
    try {
      const before = this.isFavorite.value;
      if (await this.#store.toggleFavorite(before, this.routeItem)) this.isFavorite.value = !before;
    } finally {
      this.#isFavoriteBusy = false;
    }
  }

  playFromDetails(): Promise<void> {
    return this.#act((item) => this.#actions.showPlayOptionsForItem(item));
  }

  downloadFromDetails(): Promise<void> {
    return this.#act((item) => this.#actions.showDownloadOptionsForItem(item));
  }

  openCollection(details: Item = this.#tmdbDetails.value): void {
    void find("navigator").toNamed("/collection", details);
  }

  dispose(): void {
    this.#closed.abort();
    this.#stopPublishing();
    this.#tabs.value.dispose();
    if (this.#appState.currentTitle === this.#page.value) this.#appState.currentTitle = null;
  }

  get #isClosed(): boolean {
    return this.#closed.signal.aborted;
  }

  async #act(open: (item: ItemBox) => Promise<void>): Promise<void> {
    if (this.#actionBusy.value) return;
    this.#actionBusy.value = true;
    try {
      await this.providerDetailsOnce();
      // The user may have gone on to another page meanwhile.
      if (!this.#isClosed && this.isFront.value) await open(this.currentItem.value);
    } finally {
      this.#actionBusy.value = false;
    }
  }

  async #loadFavoriteState(): Promise<void> {
    const isFavorite = await this.#store.isFavorite(this.routeItem);
    if (!this.#isClosed) this.isFavorite.value = isFavorite;
  }

  async #loadProviderDetails(): Promise<void> {
    const answer = await this.#fetchProviderDetails(this.routeItem);
    if (this.#isClosed) return;
    const item = answer?.itemBox ?? this.routeItem;
    this.#page.value = { itemBox: item, pages: answer?.pages ?? null };
    this.#sourcesReady.value = true;
    this.#syncTabCount(item);
    this.#enrichWithTmdbOnce(item);
  }

  async #fetchProviderDetails(item: ItemBox): Promise<ItemBoxPage | null> {
    const late = new AbortController();
    const timer = setTimeout(() => {
      log(`Provider details timed out after ${providerLimitMs / 1000}s; using route data.`);
      late.abort();
    }, providerLimitMs);
    try {
      return await this.#catalogue.fetchDataDetails(item, AbortSignal.any([late.signal, this.#closed.signal]));
    } catch (error) {
      log(`Provider details failed; using route data. ${errorText(error)}`);
      return null;
    } finally {
      clearTimeout(timer);
    }
  }

  #enrichWithTmdbOnce(item: ItemBox): void {
    if (item.idTmdb === null || this.#isEnriching) return;
    this.#isEnriching = true;
    void this.#enrichWithTmdb(item);
  }

  async #enrichWithTmdb(item: ItemBox): Promise<void> {
    try {
      const details = await this.#catalogue.getTmdbDetails(item);
      if (details && !this.#isClosed) this.#tmdbDetails.value = details;
    } catch (error) {
      log(`TMDB enrichment failed; keeping provider data. ${errorText(error)}`);
    }
  }

  #syncTabCount(item: ItemBox): void {
    const before = this.#tabs.value;
    if (before.length === tabCountOf(item)) return;
    this.#tabs.value = new TabController(tabCountOf(item));
    before.dispose();
  }
}

function tabCountOf(item: ItemBox): 1 | 3 {
  return item.idTmdb === null ? 1 : 3;
}
