/*
 * Translates a failure of the player library into the errors that the media engine knows. The
 * exact code is looked at first, and the category only decides what no code has settled. The order
 * matters: a bad HTTP status is also a network error and would otherwise end as "unreachable".
 */
import type shaka from "shaka-player/dist/shaka-player.compiled-es2021.js";
import { errorOfCall, errorOfFault, MediaError, Superseded } from "../media_error.ts";

type Codes = typeof shaka.util.Error;

export function errorOfStream(error: unknown, { Code, Category }: Codes): MediaError | Superseded {
  const { code, category, data = [] } = error as Partial<shaka.util.Error>;
  switch (code) {
    case undefined:
      // Without a code the failure isn't the library's own.
      return errorOfCall(error);
    case Code.LOAD_INTERRUPTED:
    case Code.OPERATION_ABORTED:
    case Code.OBJECT_DESTROYED:
      return new Superseded();
    case Code.BAD_HTTP_STATUS: {
      const [, status, , headers] = data as [string, number, string, Record<string, string>?];
      // The host's own word for the fault goes first; without that header, status 404 becomes
      // "http_404".
      return errorOfFault(headers?.["x-media-fault"] ?? `http_${status}`);
    }
    case Code.TIMEOUT:
      return new MediaError("timeout");
    // A filter that failed wraps what the media service said
    case Code.REQUEST_FILTER_ERROR:
      return errorOfCall(data[0]);
    // The second: over http, browsers decipher nothing
    case Code.CONTENT_UNSUPPORTED_BY_BROWSER:
    case Code.NO_WEB_CRYPTO_API:
      return new MediaError("unsupported");
  }
  switch (category) {
    case Category.NETWORK:
      return new MediaError("unreachable");
    case Category.DRM:
      return new MediaError("drm");
    case Category.MANIFEST:
      return new MediaError("not_media");
    default:
      return new MediaError("damaged");
  }
}
