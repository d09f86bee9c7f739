import { computed, effect, type ReadonlySignal, signal, untracked } from "@preact/signals";
import { signalStream } from "../../core_bridge/index.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import { DataMain } from "../../shared/messages/index.ts";
import { SectionsController } from "../sections/sections_controller.ts";

export interface Preparation {
  readonly message: string;
  /** 0 to 100. */
  readonly percent: number;
}

/** The catalogue of the current site, for phone and TV. */
export class HomeController {
  readonly #preparation = signal<Preparation | null>(null);
  readonly #stops: readonly (() => void)[];

  readonly sections = new SectionsController();
  /** The core is filling its store; null when it isn't. */
  readonly preparation: ReadonlySignal<Preparation | null> = this.#preparation;

  constructor() {
    const { currentSite, homeReloadRequested } = find("appStateController");
    // The same site is published again at the start and after an engine reload.
    const siteId = computed(() => currentSite.value?.id ?? null);
    this.#stops = [
      effect(() => {
        const id = siteId.value;
        if (id === null) return;
        untracked(() => void this.sections.open({ siteId: id, page: DataMain.make({ sections: [] }) }));
      }),
      effect(() => {
        if (!homeReloadRequested.value) return;
        log("reload--->true");
        untracked(() => void this.sections.reload());
        homeReloadRequested.value = false;
      }),
      signalStream("ProgressInsertItemsResponse").listen((preparation) => {
        this.#preparation.value = preparation.percent < 100 ? preparation : null;
      }),
    ];
  }

  dispose(): void {
    for (const stop of this.#stops) stop();
    this.sections.dispose();
  }
}
