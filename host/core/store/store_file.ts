/*
 * Joins the parts that work on one database connection: the group commit, the two lists, and the
 * statements for settings and progress. Because the connection is shared, a change made inside
 * `commits.write` joins the transaction begun there, whichever table it touches. The methods here
 * neither begin nor commit one themselves.
 */
import type { DatabaseSync } from "node:sqlite";
import type { DynamicSimple, ProgItem } from "../../../src/shared/messages/index.ts";
import { GroupCommit } from "./group_commit.ts";
import { ItemList } from "./item_list.ts";
import { openStoreDatabase } from "./store_database.ts";

/** The open store of one folder. Changes go through `commits`; reads see what was written before them. */
export class StoreFile {
  readonly folder: string;
  readonly commits: GroupCommit;
  readonly favourites: ItemList;
  readonly history: ItemList;
  readonly #database: DatabaseSync;
  readonly #setSetting;
  readonly #getSetting;
  readonly #setProgress;
  readonly #getProgress;
  readonly #removeProgress;
  readonly #clearProgress;

  /** Throws when the folder's file can't be read, and leaves it as it is. */
  constructor(folder: string) {
    // Comes first, since it creates the tables that the statements below are prepared against.
    const database = openStoreDatabase(folder);
    this.folder = folder;
    this.#database = database;
    this.commits = new GroupCommit(database);
    this.favourites = new ItemList(database, "favourite");
    this.history = new ItemList(database, "history");
    this.#setSetting = database.prepare("INSERT OR REPLACE INTO setting VALUES (?, ?, ?)");
    this.#getSetting = database.prepare("SELECT kind, value FROM setting WHERE key = ?");
    this.#setProgress = database.prepare("INSERT OR REPLACE INTO progress VALUES (?, ?, ?)");
    this.#getProgress = database.prepare("SELECT seconds, ratio FROM progress WHERE id = ?");
    // The ids arrive as one JSON text, so a single statement serves a list of any length;
    // `["a","b"]` becomes two rows to match, and `[]` removes nothing.
    this.#removeProgress = database.prepare("DELETE FROM progress WHERE id IN (SELECT value FROM json_each(?))");
    this.#clearProgress = database.prepare("DELETE FROM progress");
  }

  setSetting(key: string, setting: DynamicSimple): void {
    const value = setting.kind === "Null" ? null : setting.value;
    // SQLite has no boolean type, so `true` is stored as 1 and `false` as 0; the kind beside it
    // turns them back.
    this.#setSetting.run(key, setting.kind, typeof value === "boolean" ? Number(value) : value);
  }

  /**
   * Null means that the key has no row, while a stored null comes back as `{ kind: "Null" }`. An
   * unknown kind throws instead of being guessed.
   */
  getSetting(key: string): DynamicSimple | null {
    const row = this.#getSetting.get(key);
    if (!row) return null;
    switch (row.kind) {
      case "Int":
        return { kind: "Int", value: row.value as number };
      case "Float":
        // SQLite keeps "not a number" as null.
        return { kind: "Float", value: (row.value as number | null) ?? Number.NaN };
      case "String":
        return { kind: "String", value: row.value as string };
      case "Bool":
        return { kind: "Bool", value: row.value === 1 };
      case "Null":
        return { kind: "Null" };
      default:
        throw new Error(`The stored kind ${row.kind} is unknown`);
    }
  }

  setProgress({ id, seconds, ratio }: ProgItem): void {
    this.#setProgress.run(id, seconds, ratio);
  }

  getProgress(id: string): ProgItem | null {
    const row = this.#getProgress.get(id);
    if (!row) return null;
    // A ratio that is "not a number" is also stored as null, and is turned back here.
    return { id, seconds: row.seconds as number, ratio: (row.ratio as number | null) ?? Number.NaN };
  }

  removeProgress(ids: readonly string[]): void {
    this.#removeProgress.run(JSON.stringify(ids));
  }

  clearProgress(): void {
    this.#clearProgress.run();
  }

  /**
   * Waiting changes are committed and answered first; closing with the transaction still open
   * would roll them back.
   */
  close(): void {
    this.commits.commit();
    this.#database.close();
  }
}
