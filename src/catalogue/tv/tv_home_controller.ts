import { computed, effect, type ReadonlySignal, signal, untracked } from "@preact/signals";
import { find } from "../../services/registry.ts";
import type { CatalogueSite } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { HomeController } from "../home/home_controller.ts";

declare module "../../services/registry.ts" {
  interface Services {
    tvHomeController: TvHomeController;
  }
}

/** The focus has to rest on a title before the large picture changes. */
const restMs = 250;

/** The home page of a TV: the providers, their catalogue, and the title that shows large. */
export class TvHomeController extends HomeController {
  readonly #appState = find("appStateController");
  readonly #focusedId = signal("");
  readonly #stopChoosing: () => void;
  #rest: ReturnType<typeof setTimeout> | undefined;

  /** In the engine's order. */
  readonly providers: ReadonlySignal<readonly CatalogueSite[]> = computed(() => {
    // The sites change with the engine, which asks for this afterwards.
    void this.#appState.homeReloadRequested.value;
    void this.#appState.currentSite.value;
    return [...this.#appState.sites.values()];
  });

  /** The title that had the focus last, or the page's first one. */
  readonly previewed: ReadonlySignal<ItemBox | null> = computed(
    () => this.#titles.value.get(this.#focusedId.value) ?? this.#titles.value.values().next().value ?? null,
  );

  readonly #titles = computed(() => {
    const state = this.sections.state.value;
    const lists = state.kind === "shown" ? state.sections.map(({ items }) => items) : [];
    const titles = lists.flatMap((items) => ("value" in items ? items.value : items));
    return new Map(titles.map((title) => [title.id, title]));
  });

  constructor() {
    super();
    // Nothing else chooses one here, neither on a first start nor when the engine stops offering the chosen one.
    this.#stopChoosing = effect(() => {
      const [first] = this.providers.value;
      if (!this.#appState.currentSite.value && first) untracked(() => this.#appState.setCurrentSite(first));
    });
  }

  chooseProvider(site: CatalogueSite): void {
    if (site.id !== this.#appState.currentSite.value?.id) this.#appState.setCurrentSite(site);
  }

  /** Whatever isn't a title leaves the last one there. */
  controlFocused(key: string): void {
    clearTimeout(this.#rest);
    this.#rest = setTimeout(() => {
      if (this.#titles.value.has(key)) this.#focusedId.value = key;
    }, restMs);
  }

  override dispose(): void {
    clearTimeout(this.#rest);
    this.#stopChoosing();
    super.dispose();
  }
}
