/*
 * Gives stored titles their name, poster and overview in the present language. The items shown are
 * noted after a short rest, looked up a few at a time and gathered in a map of details; the signal
 * from "of" joins that map with the stored items, so late answers appear by themselves. Nothing is
 * asked until the setting says that the language has changed once.
 */
import { computed, type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { DelayedWork } from "../../shared/delayed_work.ts";
import { titleIdentityKey } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";
import { ParallelLimit } from "../../shared/parallel_limit.ts";
import { languageChangedKey } from "./title_language.ts";

const lookupsAtOnce = 4;
/** Titles that are only flung past aren't worth a question. */
const restMs = 200;
/** Each change goes through the whole list. */
const togetherMs = { quietMs: 100, longestMs: 400 };

/** What stored titles are called in the language in force; they were stored with the names of their day. */
export class PresentNames {
  readonly #catalogue = find("catalogueSearchService");
  /**
   * Replaced as a whole and never changed in place, since a signal only tells its readers about a
   * new value.
   */
  readonly #details = signal<ReadonlyMap<string, Item>>(new Map());
  readonly #limit = new ParallelLimit(lookupsAtOnce);
  /**
   * Also holds keys whose answer was empty, so those aren't asked again; a failed question is
   * taken out and may be repeated.
   */
  readonly #asked = new Set<string>();
  #rest: ReturnType<typeof setTimeout> | undefined;
  #shown: ReadonlySet<string> = new Set();

  of(items: ReadonlySignal<readonly ItemBox[] | null>): ReadonlySignal<readonly ItemBox[] | null> {
    return computed(() => {
      const details = this.#details.value;
      return items.value?.map((item) => renamed(item, details.get(this.#keyOf(item)))) ?? null;
    });
  }

  /** Those that are on screen now. */
  show(items: readonly ItemBox[]): void {
    clearTimeout(this.#rest);
    this.#rest = setTimeout(() => void this.lookUp(items), restMs);
  }

  async lookUp(items: readonly ItemBox[]): Promise<void> {
    if ((await find("persistentBox").get(languageChangedKey)) !== true) return;
    // Entries with the same key become one question.
    const wanted = new Map(items.map((item) => [this.#keyOf(item), item]));
    this.#shown = new Set(wanted.keys());
    const found = new Map<string, Item>();
    const use = new DelayedWork(() => this.#use(found), togetherMs);
    const asked = [...wanted].map(([key, item]) =>
      this.#limit.run(async () => {
        // Looked at when the turn comes, not when queued: a title that has left the screen
        // meanwhile is skipped and stays unasked.
        const details = this.#shown.has(key) ? await this.#detailsOf(key, item) : null;
        if (!details) return;
        found.set(key, details);
        use.soon();
      }),
    );
    await Promise.all(asked);
    // Brings in what is left without a wait. A question that stays open holds this up, but the
    // delayed work has shown the others by then.
    use.now();
  }

  #use(found: Map<string, Item>): void {
    if (found.size > 0) this.#details.value = new Map([...this.#details.peek(), ...found]);
    // The same map collects the next batch, so what was taken over is removed.
    found.clear();
  }

  async #detailsOf(key: string, item: ItemBox): Promise<Item | null> {
    if (this.#asked.has(key)) return null;
    this.#asked.add(key);
    try {
      return await this.#catalogue.getTmdbDetails(item);
    } catch (error) {
      this.#asked.delete(key);
      log(`A stored title keeps its name: ${errorText(error)}`);
      return null;
    }
  }

  #keyOf(item: ItemBox): string {
    // With the language in the key, a name found for one language is never used for another.
    return `${titleIdentityKey(item)} ${this.#catalogue.detailsLanguageCode}`;
  }
}

/** An episode is called as its series, whose name alone is known. */
function renamed(item: ItemBox, details: Item | undefined): ItemBox {
  // Without a title the stored item stays whole, its old poster included.
  if (!details?.title) return item;
  const { title, posterPath, overview } = details;
  return {
    ...item,
    title,
    posterPath: posterPath ?? item.posterPath,
    overview: item.type === "episode" ? item.overview : (overview ?? item.overview),
  };
}
