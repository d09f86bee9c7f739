import { computed, type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { titleIdentityKey } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";
import { ParallelLimit } from "../../shared/parallel_limit.ts";

/** A setting: the viewer has changed the language once. Until then all titles are called as they were stored. */
export const languageChangedKey = "titleLanguageChanged";

const lookupsAtOnce = 4;

/** What stored titles are called in the language in force; they were stored with the names of their day. */
export class PresentNames {
  readonly #catalogue = find("catalogueSearchService");
  readonly #details = signal<ReadonlyMap<string, Item>>(new Map());
  readonly #limit = new ParallelLimit(lookupsAtOnce);

  of(items: ReadonlySignal<readonly ItemBox[] | null>): ReadonlySignal<readonly ItemBox[] | null> {
    return computed(() => {
      const details = this.#details.value;
      return items.value?.map((item) => renamed(item, details.get(this.#keyOf(item)))) ?? null;
    });
  }

  async lookUp(items: readonly ItemBox[]): Promise<void> {
    if ((await find("persistentBox").get(languageChangedKey)) !== true) return;
    const wanted = new Map(items.map((item) => [this.#keyOf(item), item]));
    for (const key of this.#details.peek().keys()) wanted.delete(key);
    await Promise.all([...wanted].map(([key, item]) => this.#limit.run(() => this.#lookUpOne(key, item))));
  }

  async #lookUpOne(key: string, item: ItemBox): Promise<void> {
    try {
      const details = await this.#catalogue.getTmdbDetails(item);
      if (details) this.#details.value = new Map(this.#details.peek()).set(key, details);
    } catch (error) {
      log(`A stored title keeps its name: ${errorText(error)}`);
    }
  }

  #keyOf(item: ItemBox): string {
    return `${titleIdentityKey(item)} ${this.#catalogue.detailsLanguageCode}`;
  }
}

/** An episode is called as its series, whose name alone is known. */
function renamed(item: ItemBox, details: Item | undefined): ItemBox {
  if (!details?.title) return item;
  const { title, posterPath, overview } = details;
  return {
    ...item,
    title,
    posterPath: posterPath ?? item.posterPath,
    overview: item.type === "episode" ? item.overview : (overview ?? item.overview),
  };
}
