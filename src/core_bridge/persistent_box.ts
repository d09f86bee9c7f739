import { errorText, log } from "../shared/log.ts";
import type { DynamicSimple, FromCore, ItemBox, ProgItem } from "../shared/messages/index.ts";
import { askCore, send, signalStream } from "./native_core.ts";
import { PendingRequestTable } from "./pending_request_table.ts";

declare module "../services/registry.ts" {
  interface Services {
    persistentBox: PersistentBox;
  }
}

export type BoxValue = string | boolean | number | null;
interface Outcome {
  readonly requestId: number;
  readonly success: boolean;
  readonly error: string;
}

const answerTimeoutMs = 10_000;

/**
 * The one store of favourites, history, watch progress and settings. No operation fails its caller: writes answer
 * false, reads answer null, and the log says why.
 */
export class PersistentBox {
  #writeTail: Promise<void> = Promise.resolve();
  #readTail: Promise<void> = Promise.resolve();
  readonly #lastWrites = new Set<() => void>();
  readonly #historyListeners = new Set<(id: string | null) => void>();
  readonly #gets = new PendingRequestTable(signalStream("GetDynamicResponse"));
  readonly #sets = new PendingRequestTable(signalStream("SetDynamicResponse"));
  readonly #flushes = new PendingRequestTable(signalStream("FlushGlobalBoxResponse"));
  readonly #favouriteLookups = new PendingRequestTable(signalStream("GetFavResponse"));
  readonly #favourites = new PendingRequestTable(signalStream("FavMutationResponse"));
  readonly #history = new PendingRequestTable(signalStream("HistMutationResponse"));
  readonly #progress = new PendingRequestTable(signalStream("ProgMutationResponse"));

  /** Sees every write that was called before it. */
  async get(key: string): Promise<BoxValue> {
    await this.#writeTail;
    try {
      const answer = await this.#gets.request((requestId) => send("GetDynamicRequest", { requestId, key }));
      if (!answer.error) return fromStored(answer.value);
      log(`PersistentBox.get(${key}) failed: ${answer.error}`);
    } catch (error) {
      log(`PersistentBox.get(${key}) failed: ${errorText(error)}`);
    }
    return null;
  }

  async set(key: string, value: BoxValue): Promise<boolean> {
    const stored = toStored(value);
    if (!stored) {
      log(`PersistentBox.set(${key}) rejected unsupported value: ${typeof value}`);
      return false;
    }
    return this.#write(() =>
      this.#mutate(this.#sets, `PersistentBox.set(${key})`, (requestId) =>
        send("SetDynamicRequest", { requestId, key, value: stored }),
      ),
    );
  }

  /** For what changes too often to be written each time: `write` is called before each flush, until the answered end. */
  beforeFlush(write: () => void): () => void {
    this.#lastWrites.add(write);
    return () => this.#lastWrites.delete(write);
  }

  /** Ends when all earlier writes are on the disk. */
  flush(): Promise<boolean> {
    for (const write of this.#lastWrites) write();
    return this.#write(() =>
      this.#mutate(this.#flushes, "PersistentBox.flush", (requestId) => send("FlushGlobalBoxRequest", { requestId })),
    );
  }

  toggleFavorite(isFavorite: boolean, item: ItemBox): Promise<boolean> {
    return this.#write(() =>
      this.#mutate(this.#favourites, "Favorite toggle", (requestId) => {
        if (isFavorite) send("DelFavRequest", { requestId, id: item.id });
        else send("SetFavRequest", { requestId, item: { ...item, updatedAt: Date.now() } });
      }),
    );
  }

  /** Waits for no queued write. */
  async isFavorite(item: ItemBox): Promise<boolean> {
    try {
      const answer = await this.#favouriteLookups.request((requestId) =>
        send("GetFavRequest", { id: item.id, requestId }),
      );
      return answer.item !== null;
    } catch (error) {
      log(`Favorite lookup failed: ${errorText(error)}`);
      return false;
    }
  }

  addHistory(item: ItemBox): Promise<boolean> {
    return this.#write(() =>
      this.#mutate(this.#history, "History write", (requestId) => send("SetHistReq", { requestId, item })),
    );
  }

  /** `forget` gets the id of each entry that is removed, or null for all of them, until the answered end. */
  onHistoryRemoved(forget: (id: string | null) => void): () => void {
    this.#historyListeners.add(forget);
    return () => this.#historyListeners.delete(forget);
  }

  /** Removes the entry and the progress kept under the same id. */
  deleteHistory(id: string): Promise<boolean> {
    for (const forget of this.#historyListeners) forget(id);
    return this.#write(
      async () =>
        (await this.#mutate(this.#history, "History delete", (requestId) => send("DelHistReq", { requestId, id }))) &&
        this.#mutate(this.#progress, "Progress history cascade delete", (requestId) =>
          send("GetDelIdsProg", { requestId, ids: [id] }),
        ),
    );
  }

  /** "hist" clears the watch progress too. */
  async clear(kind: "favs" | "hist"): Promise<boolean> {
    if (kind === "favs") {
      return this.#write(() =>
        this.#mutate(this.#favourites, "Favorite clear", (requestId) => send("GetClearFavsReq", { requestId })),
      );
    }
    if (kind !== "hist") return false;
    for (const forget of this.#historyListeners) forget(null);
    return this.#write(
      async () =>
        (await this.#mutate(this.#history, "History clear", (requestId) => send("GetClearHistReq", { requestId }))) &&
        this.#mutate(this.#progress, "Progress clear after history", (requestId) =>
          send("GetClearProg", { requestId }),
        ),
    );
  }

  /** `seconds` are whole; `ratio` is the position divided by the duration. */
  saveProgress(id: string, seconds: number, ratio: number): Promise<boolean> {
    return this.#write(() =>
      this.#mutate(this.#progress, "Progress write", (requestId) =>
        send("SetProgReq", { requestId, id, seconds, ratio }),
      ),
    );
  }

  /** One at a time: an answer without an entry doesn't say whose it is. */
  readProgress(id: string): Promise<ProgItem | null> {
    const read = this.#readTail.then(() => this.#fetchProgress(id));
    this.#readTail = read.then(() => undefined);
    return read;
  }

  async #fetchProgress(id: string): Promise<ProgItem | null> {
    await this.#writeTail;
    try {
      const matches = ({ item }: FromCore["GetProgRes"]) => item === null || item.id === id;
      const answer = await askCore("GetProgReq", { id }, "GetProgRes", { matches, timeoutMs: answerTimeoutMs });
      return answer.item;
    } catch (error) {
      log(`Progress read failed for ${id}: ${errorText(error)}`);
      return null;
    }
  }

  /** Trims the core's own catalogue cache. */
  async deleteFirsts100Items(): Promise<boolean> {
    try {
      const limit = { timeoutMs: answerTimeoutMs };
      return (await askCore("DeleteFirsts100ItemsReq", {}, "DeleteFirsts100ItemsResp", limit)).success;
    } catch (error) {
      log(`deleteFirsts100Items failed: ${errorText(error)}`);
      return false;
    }
  }

  /** Strictly one write at a time, in the order of the calls; the action begins when its turn comes. */
  #write(action: () => Promise<boolean>): Promise<boolean> {
    const written = this.#writeTail.then(action);
    this.#writeTail = written.then(
      () => undefined,
      (error) => log(`Persistent write queue recovered after error: ${errorText(error)}`),
    );
    return written;
  }

  async #mutate<R extends Outcome>(
    table: PendingRequestTable<R>,
    label: string,
    sendWith: (requestId: number) => void,
  ): Promise<boolean> {
    try {
      const answer = await table.request(sendWith);
      if (answer.error) log(`${label} failed: ${answer.error}`);
      return answer.success;
    } catch (error) {
      log(`${label} failed: ${errorText(error)}`);
      return false;
    }
  }
}

/** Every number is kept as a float: 1.0 and 1 are one number here. Null for what the store doesn't take. */
function toStored(value: unknown): DynamicSimple | null {
  if (value === null) return { kind: "Null" };
  if (typeof value === "string") return { kind: "String", value };
  if (typeof value === "boolean") return { kind: "Bool", value };
  return typeof value === "number" ? { kind: "Float", value } : null;
}

function fromStored(value: FromCore["GetDynamicResponse"]["value"]): BoxValue {
  return value === null || value.kind === "Null" ? null : value.value;
}
