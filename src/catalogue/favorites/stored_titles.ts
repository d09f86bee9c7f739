import { type ReadonlySignal, signal } from "@preact/signals";
import { askCore } from "../../core_bridge/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

export type StoredList = "favorites" | "history";

const answerTimeoutMs = 10_000;

/** Favourites or history as the core keeps them, the newest first. */
export class StoredTitles {
  readonly #list: StoredList;
  readonly #items = signal<readonly ItemBox[] | null>(null);
  readonly #hasFailed = signal(false);

  /** Null until they have come for the first time. */
  readonly items: ReadonlySignal<readonly ItemBox[] | null> = this.#items;
  /** The last reading brought nothing; older entries stay. */
  readonly hasFailed: ReadonlySignal<boolean> = this.#hasFailed;

  constructor(list: StoredList) {
    this.#list = list;
  }

  async read(): Promise<void> {
    this.#hasFailed.value = false;
    const limit = { timeoutMs: answerTimeoutMs };
    try {
      const { items } =
        this.#list === "favorites"
          ? await askCore("GetFavsReq", { selector: null }, "GetFavsRes", limit)
          : await askCore("GetHistsReq", {}, "GetHistsRes", limit);
      this.#items.value = items;
    } catch (error) {
      log(`The ${this.#list} were not read: ${errorText(error)}`);
      this.#hasFailed.value = true;
    }
  }
}

/** An entry under the id that its site gave it; an episode is stored under one that names season and episode too. */
export function withSiteId(item: ItemBox): ItemBox {
  return { ...item, id: item.id.split("||")[0]! };
}
