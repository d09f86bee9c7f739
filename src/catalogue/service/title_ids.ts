import { titleIdentityKey, withoutEpisodeSuffix } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

/** Under which ids the catalogue and the viewer's own lists have titles. */
export class TitleIds {
  readonly #ids = new Map<string, string>();

  /** Later ones win. */
  note(items: readonly ItemBox[]): void {
    for (const item of items) {
      // An episode in the history tells the id of its series
      if (item.idTmdb !== null) this.#ids.set(titleIdentityKey(item), withoutEpisodeSuffix(item.id.split("||")[0]!));
    }
  }

  /**
   * Titles that come from elsewhere, under the ids that are known for them: favourites and progress are kept by id.
   * `stored`: what the viewer keeps, which comes first.
   */
  underKnownIds(items: readonly ItemBox[], stored: readonly ItemBox[]): ItemBox[] {
    const own = new TitleIds();
    own.note(stored);
    return items.map((item) => {
      const key = titleIdentityKey(item);
      return { ...item, id: own.#ids.get(key) ?? this.#ids.get(key) ?? item.id };
    });
  }
}
