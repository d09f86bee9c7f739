/*
 * Flattens a data source into the plain object that `setDataSource` sends. All candidate values
 * are gathered first, whatever the type of the source, and the list for its type then picks which
 * of them go out and in what order. A new field therefore needs its name in those lists, or it is
 * dropped silently.
 */
import { type DataSource, type DataSourceType, dataSourceKey } from "./engine_source.ts";

const notice = ["showNotification", "title", "author", "imageUrl", "notificationChannelName"];
const start = ["overriddenDuration", "initialPosition"];
const decoding = ["filterDolbyDecoders", "filterHdrDecoders", "decoderMode", "boostAudioProcessorLevel"];
const cache = ["useCache", "maxCacheSize", "maxCacheFileSize"];

/** Which fields of a source cross the channel, in their order. */
const fields: Record<DataSourceType, readonly string[]> = {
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
};

/** A source as the player channel carries it. */
export function dataSourceToMap(source: DataSource): Record<string, unknown> {
  const { headers, drmHeaders, initialPosition, volumeBoost, nativeViewConfiguration, sourceType } = source;
  const { filterDolbyDecoders, filterHdrDecoders, decoderMode } = nativeViewConfiguration;
  // The order matters: later entries replace what the spread source brought. Sources other than
  // network ones thus lose their own cache settings, and the maps become plain objects.
  const values: Record<string, unknown> = {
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
  // A listed name without a value stays in the result as undefined.
  return Object.fromEntries(fields[sourceType].map((name) => [name, values[name]]));
}
