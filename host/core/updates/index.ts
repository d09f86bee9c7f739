import { errorText } from "../../../src/shared/log.ts";
import { fetchText } from "../../web/fetch_bytes.ts";
import type { CoreHandlers } from "../core.ts";
import { verifySignedDocument } from "../signed_document.ts";

export interface UpdatesOptions {
  /** Address of the signed update entry; empty when there is none. */
  readonly updateUrl: string;
  /** Base64 of an Ed25519 key in SPKI DER form. */
  readonly updatePublicKey: string;
}

export interface Updates {
  readonly handlers: Pick<CoreHandlers, "AppUpdateMetaReq">;
  close(): Promise<void>;
}

const limitMs = 12_000;

/** Fetches the entry that describes the newest version, and passes on nothing that isn't signed. */
export function createUpdates(options: UpdatesOptions): Updates {
  const closed = new AbortController();

  async function signedEntry(channel: string): Promise<string> {
    if (channel !== "lite") throw new Error("There is no such update channel");
    const url = options.updateUrl;
    if (!url) throw new Error("No update address is configured");
    const signal = AbortSignal.any([closed.signal, AbortSignal.timeout(limitMs)]);
    return verifySignedDocument(await fetchText(url, { signal, maxBytes: 1024 * 1024 }), options.updatePublicKey);
  }

  return {
    handlers: {
      async AppUpdateMetaReq({ channel }, connection) {
        try {
          connection.send("AppUpdateMetaRes", { ok: true, entryJson: await signedEntry(channel), error: "" });
        } catch (error) {
          connection.send("AppUpdateMetaRes", { ok: false, entryJson: "", error: errorText(error) });
        }
      },
    },
    close: async () => closed.abort(),
  };
}
