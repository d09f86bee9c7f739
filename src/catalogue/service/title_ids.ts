import { idWithoutSite, titleIdentityKey, withoutEpisodeSuffix } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { StoredTitles } from "../favorites/stored_titles.ts";

/**
 * Sees to it that sites and persons' lists name a title by the same id, whichever was first: favourites and progress are
 * kept by id.
 */
export class TitleIds {
  /** By identity key. */
  readonly #ids = new Map<string, string>();
  #firstReading: Promise<void> | null = null;

  /** Reads the viewer's lists, once. To be called when a site is asked, so that they are there with its answer. */
  prepare(): Promise<void> {
    this.#firstReading ??= this.#readStored();
    return this.#firstReading;
  }

  /** What a site lists. It keeps its ids, but for titles that the viewer has from a person's list. */
  async ofSite(items: readonly ItemBox[]): Promise<ItemBox[]> {
    await this.prepare();
    const renamed = new Set<string>();
    return items.map((item) => {
      const known = this.#ids.get(titleIdentityKey(item));
      if (item.idTmdb === null || known !== idWithoutSite(item.type, item.idTmdb)) {
        this.#note(item);
        return item;
      }
      const id = known + item.id.slice(withoutEpisodeSuffix(item.id).length);
      // A site may list one film several times, as its torrents
      if (renamed.has(id)) return item;
      renamed.add(id);
      return { ...item, id };
    });
  }

  /** A person's titles, under the ids that the viewer's lists have for them, or else the sites. */
  async ofPerson(items: readonly ItemBox[]): Promise<ItemBox[]> {
    await this.#readStored();
    return items.map((item) => {
      const id = this.#ids.get(titleIdentityKey(item));
      if (id === undefined) this.#note(item);
      return id === undefined ? item : { ...item, id };
    });
  }

  async #readStored(): Promise<void> {
    const lists = [new StoredTitles("history"), new StoredTitles("favorites")];
    await Promise.all(lists.map((list) => list.read()));
    for (const { items } of lists) for (const item of items.value ?? []) this.#note(item);
  }

  /** Later ones win. */
  #note(item: ItemBox): void {
    // An episode in the history tells the id of its series
    if (item.idTmdb !== null) this.#ids.set(titleIdentityKey(item), withoutEpisodeSuffix(item.id.split("||")[0]!));
  }
}
