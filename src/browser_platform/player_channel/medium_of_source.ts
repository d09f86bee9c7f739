import { PlatformError } from "../../shared/host_protocol/index.ts";
import type { Medium } from "../media_engine/medium.ts";

/** A data source as the player channel carries it; which keys there are depends on its kind. */
export type DataSourceMap = {
  key: string | null;
  uri?: string;
  formatHint?: Medium["format"];
  headers?: Record<string, string> | null;
  initialPosition: number | null;
  title: string | null;
  author: string | null;
  imageUrl: string | null;
  licenseUrl?: string | null;
  drmHeaders?: Record<string, string> | null;
  clearKey?: string | null;
  videoExtension?: string | null;
  boostAudioProcessorLevel: number;
};

export function mediumOf({ uri, formatHint, headers, videoExtension, ...source }: DataSourceMap): Medium {
  if (!uri) throw new PlatformError("unsupported_source", "There is no address to play");
  const { licenseUrl = null, drmHeaders, clearKey = null } = source;
  return {
    url: uri,
    headers: headers ?? {},
    format: formatHint ?? null,
    extension: videoExtension ?? null,
    drm: licenseUrl || clearKey ? { licenceUrl: licenseUrl, headers: drmHeaders ?? {}, clearKey } : null,
  };
}
