import { fetchText } from "../../web/fetch_bytes.ts";
import { verifySignedDocument } from "../../web/signed_document.ts";

export interface UpdateSource {
  /** Address of the signed update entry; empty when there is none. */
  readonly updateUrl: string;
  /** Base64 of an Ed25519 key in SPKI DER form. */
  readonly updatePublicKey: string;
}

const limitMs = 12_000;

/** The entry that describes the newest version, as JSON text. Throws when it isn't there or isn't signed. */
export async function fetchUpdateEntry(source: UpdateSource, closed?: AbortSignal): Promise<string> {
  if (!source.updateUrl) throw new Error("No update address is configured");
  const late = AbortSignal.timeout(limitMs);
  const signal = closed ? AbortSignal.any([closed, late]) : late;
  return verifySignedDocument(
    await fetchText(source.updateUrl, { signal, maxBytes: 1024 * 1024 }),
    source.updatePublicKey,
  );
}
