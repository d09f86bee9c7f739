/*
 * Turns a source into the plain record that crosses the player channel. All candidate values are
 * first gathered in one object, then those listed for the source's kind are picked from it, so the
 * table decides both what is sent and in which order.
 */
import type { DataSourceMap } from "../../shared/channels/player.ts";
import { type DataSource, type DataSourceType, dataSourceKey } from "./engine_source.ts";

const notice = ["showNotification", "title", "author", "imageUrl", "notificationChannelName"] as const;
const start = ["overriddenDuration", "initialPosition"] as const;
const decoding = ["filterDolbyDecoders", "filterHdrDecoders", "decoderMode", "boostAudioProcessorLevel"] as const;
const cache = ["useCache", "maxCacheSize", "maxCacheFileSize"] as const;

/** Which fields of a source cross the channel, in their order. */
const fields = {
  network: [
    ...["key", "uri", "formatHint", "headers", "useCache", "skipSsl", "maxCacheSize", "maxCacheFileSize", "cacheKey"],
    ...notice,
    ...start,
    ...["licenseUrl", "certificateUrl", "drmHeaders", "activityName", "clearKey", "videoExtension"],
    ...["disableProgramDateTimeLabel", "programDateTimeMinutes"],
    ...decoding,
  ],
  file: [
    ...["key", "uri", "skipSsl", "formatHint", "headers"],
    ...cache,
    ...notice,
    ...start,
    ...["activityName", "clearKey"],
    ...decoding,
  ],
  asset: ["key", "asset", "package", "skipSsl", ...cache, ...notice, ...start, "activityName", ...decoding],
} as const satisfies Record<DataSourceType, readonly (keyof DataSourceMap)[]>;

/** A source as the player channel carries it. */
export function dataSourceToMap(source: DataSource): DataSourceMap {
  const { headers, drmHeaders, initialPosition, volumeBoost, nativeViewConfiguration, sourceType } = source;
  const { filterDolbyDecoders, filterHdrDecoders, decoderMode } = nativeViewConfiguration;
  // What follows the spread overrides it: a network source keeps its own cache settings, while a
  // file or an asset is sent with caching off and both sizes 0.
  const values: DataSourceMap = {
    ...source,
    ...(sourceType === "network" ? {} : { useCache: false, maxCacheSize: 0, maxCacheFileSize: 0 }),
    key: dataSourceKey(source),
    headers: headers && Object.fromEntries(headers),
    drmHeaders: drmHeaders && Object.fromEntries(drmHeaders),
    overriddenDuration: null,
    initialPosition: initialPosition === null ? null : Math.trunc(initialPosition),
    filterDolbyDecoders,
    filterHdrDecoders,
    decoderMode,
    boostAudioProcessorLevel: volumeBoost?.gain ?? 1,
  };
  // A listed name without a value still becomes a key, holding undefined. What isn't listed is
  // dropped: volumeBoost, for one, crosses only as boostAudioProcessorLevel, which is 1 without a
  // boost.
  return Object.fromEntries(fields[sourceType].map((name) => [name, values[name]])) as DataSourceMap;
}
