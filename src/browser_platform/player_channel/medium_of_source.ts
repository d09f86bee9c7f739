/*
 * Turns the channel's description of a source into the medium that the engine loads, refusing one
 * without an address.
 */
import type { DataSourceMap } from "../../shared/channels/player.ts";
import { PlatformError } from "../../shared/host_protocol/index.ts";
import type { Medium } from "../media_engine/medium.ts";

export function mediumOf({ uri, formatHint, headers, videoExtension, ...source }: DataSourceMap): Medium {
  if (!uri) throw new PlatformError("unsupported_source", "There is no address to play");
  // A licence address or a clear key is enough to fill `drm`; with neither it is null, even if
  // `drmHeaders` were sent.
  const { licenseUrl = null, drmHeaders, clearKey = null } = source;
  return {
    url: uri,
    headers: headers ?? {},
    format: formatHint ?? null,
    extension: videoExtension ?? null,
    drm: licenseUrl || clearKey ? { licenceUrl: licenseUrl, headers: drmHeaders ?? {}, clearKey } : null,
  };
}
