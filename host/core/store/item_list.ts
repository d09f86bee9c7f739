/*
 * Keeps entries as JSON text under their id, in one of two tables of the same shape. The
 * statements are prepared once, so the tables must exist before the constructor runs.
 */
import type { DatabaseSync } from "node:sqlite";
import type { ItemBox } from "../../../src/shared/messages/index.ts";
import { itemFromStored, storedText } from "./stored_item.ts";

/** The favourites or the history. */
export class ItemList {
  readonly #put;
  readonly #remove;
  readonly #clear;
  readonly #find;
  readonly #all;
  readonly #count;

  /**
   * A table name can't be a bound parameter, so it goes into the SQL text; the type admits just
   * these two names.
   */
  constructor(database: DatabaseSync, table: "favourite" | "history") {
    // Replacing gives the row a new, highest `sequence`: with a = 1 and b = 2, writing a again
    // makes it 3 and puts it first.
    this.#put = database.prepare(`INSERT OR REPLACE INTO ${table} (id, item) VALUES (?, ?)`);
    this.#remove = database.prepare(`DELETE FROM ${table} WHERE id = ?`);
    this.#clear = database.prepare(`DELETE FROM ${table}`);
    this.#find = database.prepare(`SELECT item FROM ${table} WHERE id = ?`);
    this.#all = database.prepare(`SELECT item FROM ${table} ORDER BY sequence DESC`);
    this.#count = database.prepare(`SELECT count(*) AS count FROM ${table}`);
  }

  put(item: ItemBox): void {
    this.#put.run(item.id, storedText(item));
  }

  remove(id: string): void {
    this.#remove.run(id);
  }

  clear(): void {
    this.#clear.run();
  }

  /**
   * Null for an unknown id and also for a row whose text can't be read as an entry.
   */
  find(id: string): ItemBox | null {
    const row = this.#find.get(id);
    return row ? itemFromStored(row.item as string) : null;
  }

  newestFirst(): ItemBox[] {
    return this.#all
      .all()
      .map((row) => itemFromStored(row.item as string))
      .filter((item) => item !== null);
  }

  /**
   * Counts rows without parsing them, so unreadable ones that `newestFirst` leaves out are
   * included.
   */
  count(): number {
    return this.#count.get()!.count as number;
  }
}
