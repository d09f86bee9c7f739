/*
 * Answers the page's store requests from at most one open `StoreFile`. `GetResourcesReq` opens it;
 * before that, changes are refused and list reads give empty fallbacks. Changes pass through
 * `mutate` into the file's group commit, which sends their answer after the shared transaction has
 * ended. Reads pass through `look`, which commits waiting changes first and so also releases their
 * answers. The handlers share the variable `file`, so opening another folder redirects all later
 * requests.
 */
import { errorText } from "../../../src/shared/log.ts";
import type { storeRequests } from "../../../src/shared/messages/store.ts";
import type { CoreConnection, CoreHandlers } from "../core.ts";
import { StoreFile } from "./store_file.ts";

export { storeFileName } from "./store_database.ts";

/**
 * The handlers and `close` work on the same hidden `file`, so after `close` the handlers still
 * answer, but as for a store that was never opened.
 */
export interface Store {
  readonly handlers: Pick<CoreHandlers, keyof typeof storeRequests>;
  close(): Promise<void>;
}

/**
 * These answers share the shape `requestId`, `success`, `error`, which lets `mutate` build any of
 * them with one function.
 */
type Mutated =
  | "SetDynamicResponse"
  | "FlushGlobalBoxResponse"
  | "FavMutationResponse"
  | "HistMutationResponse"
  | "ProgMutationResponse";

/**
 * Settings, favourites, history and progress. A success is answered when the change is on disk. `resolveFolder` throws
 * for a folder that the page may not choose.
 */
export function createStore(resolveFolder = (path: string) => path): Store {
  // Null before the first successful open, after a failed one and after `close`.
  let file: StoreFile | null = null;

  // Asking for the folder that is already open changes nothing, so a page may repeat its request.
  // For another folder the old file is closed first, which commits and answers its waiting
  // changes.
  function open(folder: string): void {
    if (file?.folder === folder) return;
    file?.close();
    // The constructor below may throw. Without this line `file` would then still point to the
    // closed database.
    file = null;
    file = new StoreFile(folder);
  }

  // Queues one change and answers it later under `requestId`. `erases` is passed on for deletions,
  // so that the log is emptied after the commit too.
  function mutate(
    connection: CoreConnection,
    answer: Mutated,
    requestId: number,
    change: (file: StoreFile) => void,
    erases = false,
  ): void {
    // An empty error text means success: "" gives `success: true`, while "database is locked"
    // gives false and that text.
    const respond = (error: string) => connection.send(answer, { requestId, success: error === "", error });
    // The constant keeps its non-null type inside the closure, which the reassignable `file` would
    // lose.
    const target = file;
    if (target) target.commits.write(() => change(target), respond, erases);
    else respond(notOpen);
  }

  /** What is written and not yet on disk goes there first, so that nobody reads what may still be lost. */
  function look<T>(read: (file: StoreFile) => T): T {
    if (!file) throw new Error(notOpen);
    // This runs synchronously, so the answers of waiting changes are sent before the result of
    // this read. If the commit fails, its changes are rolled back and the read shows the state
    // before them.
    file.commits.commit();
    return read(file);
  }

  // For answers that carry no error text: the reason goes to the log, and the page gets the
  // fallback, which looks the same as an empty store.
  function lookOr<T>(connection: CoreConnection, fallback: T, read: (file: StoreFile) => T): T {
    try {
      return look(read);
    } catch (error) {
      connection.log(`Reading the store failed: ${errorText(error)}`);
      return fallback;
    }
  }

  return {
    handlers: {
      GetResourcesReq({ path }, connection) {
        let initialized = true;
        try {
          // If `resolveFolder` throws, `open` isn't reached and a store opened earlier stays in
          // use. If opening itself fails, no store is open afterwards.
          open(resolveFolder(path));
        } catch (error) {
          initialized = false;
          connection.log(`The store can't be opened: ${errorText(error)}`);
        }
        connection.send("GetResourcesResp", { initialized });
      },
      // There is no catalogue cache on disk to trim; what viewers keep is never touched.
      DeleteFirsts100ItemsReq: (_, connection) =>
        connection.send("DeleteFirsts100ItemsResp", { success: file !== null }),

      SetDynamicRequest: ({ requestId, key, value }, connection) =>
        mutate(connection, "SetDynamicResponse", requestId, (store) => store.setSetting(key, value)),
      // This answer has an error field, so it uses `look` directly. A null value with an empty
      // error means that the key was never set.
      GetDynamicRequest({ requestId, key }, connection) {
        try {
          const value = look((store) => store.getSetting(key));
          connection.send("GetDynamicResponse", { requestId, value, info: "", error: "" });
        } catch (error) {
          connection.send("GetDynamicResponse", { requestId, value: null, info: "", error: errorText(error) });
        }
      },
      // Its answer comes after those of all earlier writes, with the same transaction.
      FlushGlobalBoxRequest: ({ requestId }, connection) =>
        mutate(connection, "FlushGlobalBoxResponse", requestId, () => {}),

      SetFavRequest: ({ requestId, item }, connection) =>
        mutate(connection, "FavMutationResponse", requestId, (store) => store.favourites.put(item)),
      // The last argument marks a deletion, here and in the other removing and clearing handlers.
      DelFavRequest: ({ requestId, id }, connection) =>
        mutate(connection, "FavMutationResponse", requestId, (store) => store.favourites.remove(id), true),
      GetClearFavsReq: ({ requestId }, connection) =>
        mutate(connection, "FavMutationResponse", requestId, (store) => store.favourites.clear(), true),
      GetFavRequest: ({ requestId, id }, connection) =>
        connection.send("GetFavResponse", {
          requestId,
          item: lookOr(connection, null, (store) => store.favourites.find(id)),
        }),
      GetFavsReq: (_, connection) =>
        connection.send("GetFavsRes", { items: lookOr(connection, [], (store) => store.favourites.newestFirst()) }),
      GetFavLengthReq: (_, connection) =>
        connection.send("GetFavLengthResp", { count: lookOr(connection, 0, (store) => store.favourites.count()) }),

      SetHistReq: ({ requestId, item }, connection) =>
        mutate(connection, "HistMutationResponse", requestId, (store) => store.history.put(item)),
      DelHistReq: ({ requestId, id }, connection) =>
        mutate(connection, "HistMutationResponse", requestId, (store) => store.history.remove(id), true),
      GetClearHistReq: ({ requestId }, connection) =>
        mutate(connection, "HistMutationResponse", requestId, (store) => store.history.clear(), true),
      GetHistsReq: (_, connection) =>
        connection.send("GetHistsRes", { items: lookOr(connection, [], (store) => store.history.newestFirst()) }),
      GetHistLengthReq: (_, connection) =>
        connection.send("GetHistLengthResp", { count: lookOr(connection, 0, (store) => store.history.count()) }),

      SetProgReq: ({ requestId, id, seconds, ratio }, connection) =>
        mutate(connection, "ProgMutationResponse", requestId, (store) => store.setProgress({ id, seconds, ratio })),
      GetDelIdsProg: ({ requestId, ids }, connection) =>
        mutate(connection, "ProgMutationResponse", requestId, (store) => store.removeProgress(ids), true),
      GetClearProg: ({ requestId }, connection) =>
        mutate(connection, "ProgMutationResponse", requestId, (store) => store.clearProgress(), true),
      GetProgReq: ({ id }, connection) =>
        connection.send("GetProgRes", { item: lookOr(connection, null, (store) => store.getProgress(id)) }),
    },
    // Commits and answers what is waiting. A second call finds null and does nothing.
    async close() {
      file?.close();
      file = null;
    },
  };
}

/**
 * Used only inside functions that run after the module has loaded, so its place at the end does no
 * harm.
 */
const notOpen = "The store is not open";
