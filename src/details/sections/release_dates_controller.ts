/*
 * Provides the release dates of a title, starting the load in the constructor. Dates that the item
 * carries are used directly; otherwise they are requested and also stored with the catalogue
 * service. The signal is null until there are dates, and it stays null when the request fails.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Item, ReleaseDateElement } from "../../shared/messages/index.ts";
import { pick } from "../../ui_kit/index.ts";
import { fetchReleaseDates } from "./title_requests.ts";

export class ReleaseDatesController {
  readonly item: Item;
  readonly #releaseDates = signal<readonly ReleaseDateElement[] | null>(null);
  readonly releaseDates: ReadonlySignal<readonly ReleaseDateElement[] | null> = this.#releaseDates;

  /** By the kind of a release; in the language of the moment when the section was opened. */
  readonly releaseKindLabels: ReadonlyMap<number, string> = new Map([
    [1, pick("Preestreno", "Premiere")],
    [2, pick("Estreno limitado", "Theatrical (limited)")],
    [3, pick("Estreno en cines", "Theatrical")],
    [4, pick("Formato digital", "Digital")],
    [5, pick("Formato fisico", "Physical")],
    [6, pick("Serie", "Tv")],
  ]);

  constructor(item: Item) {
    this.item = item;
    void this.loadReleaseDates();
  }

  async loadReleaseDates(): Promise<void> {
    const { item } = this;
    // An empty list is truthy, so a title known to have no dates isn't asked for again. This check
    // comes before the one of the id, so an item with id 0 still shows the dates it carries.
    if (item.releaseDates) {
      this.#releaseDates.value = item.releaseDates;
      return;
    }
    if (item.id < 1) return;
    try {
      const releaseDates = await fetchReleaseDates(item);
      // Set before the catalogue is updated: should that update throw, the dates are on show all
      // the same.
      this.#releaseDates.value = releaseDates;
      find("catalogueSearchService").updateTmdbDetails(item, (known) => ({ ...known, releaseDates }));
    } catch (error) {
      log(`No release dates for TMDB item ${item.id}: ${errorText(error)}`);
    }
  }
}
