import { webAddress } from "../web_address.ts";

/** A plain name in the same folder, or below it. */
const plainName = /^(?:[\w-][\w.-]*\/)*[\w-][\w.-]*(?:\?[\w.&=-]*)?$/;

/** Resolves what the playlist at `base` names. Null: it lies nowhere on the web. */
export function hlsAddresses(base: string): (uri: string) => string | null {
  const folder = webAddress(".", base)?.href ?? null;
  return (uri) => {
    // So are most, and there may be very many
    if (folder !== null && plainName.test(uri)) return folder + uri;
    return webAddress(uri, base)?.href ?? null;
  };
}
