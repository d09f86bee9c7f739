/*
 * Answers a page's question about the newest version with the entry fetched from the update
 * source. Whatever goes wrong on the way becomes an answer with `ok: false` and the error's text,
 * so the asker isn't left waiting.
 */
import { errorText } from "../../../src/shared/log.ts";
import { fetchUpdateEntry, type UpdateSource } from "../../channels/update/update_entry.ts";
import type { CoreHandlers } from "../core.ts";

export interface Updates {
  readonly handlers: Pick<CoreHandlers, "AppUpdateMetaReq">;
  close(): Promise<void>;
}

/** Tells the application of the newest version, and passes on nothing that isn't signed. */
export function createUpdates(source: UpdateSource): Updates {
  // One signal serves all fetches and can't be reset, so closing is final for this object.
  const closed = new AbortController();
  return {
    handlers: {
      async AppUpdateMetaReq({ channel }, connection) {
        try {
          if (channel !== "lite") throw new Error("There is no such update channel");
          const entryJson = await fetchUpdateEntry(source, closed.signal);
          connection.send("AppUpdateMetaRes", { ok: true, entryJson, error: "" });
        } catch (error) {
          connection.send("AppUpdateMetaRes", { ok: false, entryJson: "", error: errorText(error) });
        }
      },
    },
    close: async () => closed.abort(),
  };
}
