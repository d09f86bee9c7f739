/*
 * Describes the shared settings with their defaults, and converts them to stored JSON and back.
 * Writing gives the time options their stored names and leaves out what belongs to one source.
 * Reading walks through the defaults instead of the JSON, so unknown keys vanish and values of a
 * wrong type fall back. Both directions take names from storedKey, which keeps them in step. Apart
 * from storage, mergedTorrentConfiguration joins these settings with the options of one source.
 */
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import type { TorrentDownloadSettings } from "../../torrents/engine/tasks/download_surroundings.ts";
import { defaultBuffering, type TarvixNetworkBufferingConfiguration } from "../sources/buffering.ts";
import { defaultTorrentOptions, type TarvixTorrentConfiguration } from "../sources/torrent_options.ts";

/** Torrents that are downloaded beside what plays. */
export interface TarvixTorrentDownloadsConfiguration extends TorrentDownloadSettings {
  readonly keepCompletedTasks: boolean;
}

export interface TarvixGlobalConfiguration {
  readonly useGlobalNetworkBufferingConfiguration: boolean;
  readonly downloadCompleteTorrents: boolean;
  /** The folder that the user chose; null: the usual one, wherever that is by now. */
  readonly downloadDirectory: string | null;
  /**
   * Has fields of its own for the folder and for complete downloads; in a merge, the two values of
   * this level win over them.
   */
  readonly torrent: TarvixTorrentConfiguration;
  readonly networkBuffering: TarvixNetworkBufferingConfiguration;
  readonly torrentDownloads: TarvixTorrentDownloadsConfiguration;
}

/**
 * Sizes are in bytes, so maxCache is 128 MiB; metadataTimeout is in milliseconds, here 4 minutes.
 * The type of a default also decides what readOver accepts for it.
 */
const defaultTorrentDownloads: TarvixTorrentDownloadsConfiguration = {
  enabled: true,
  autoResumeOnLaunch: true,
  keepCompletedTasks: true,
  maxConcurrentDownloads: 3,
  maxCache: 134_217_728,
  maxTotalCache: 1_073_741_824,
  minFreeSpace: 1_073_741_824,
  initialBuffer: 1_048_576,
  lookAhead: 67_108_864,
  metadataTimeout: 240_000,
};

export const defaultGlobalConfiguration: TarvixGlobalConfiguration = {
  useGlobalNetworkBufferingConfiguration: false,
  downloadCompleteTorrents: false,
  downloadDirectory: null,
  torrent: defaultTorrentOptions,
  networkBuffering: defaultBuffering,
  torrentDownloads: defaultTorrentDownloads,
};

/** Null for the usual folder, which has a plain path: earlier versions stored that, too, as if it were chosen. */
export function chosenDownloadDirectory(directory: unknown): string | null {
  return typeof directory === "string" && directory.startsWith("content://") ? directory : null;
}

/** The options of a torrent: sizes and buffers from the settings, what concerns this one source from the source. */
export function mergedTorrentConfiguration(
  { torrent, downloadCompleteTorrents, downloadDirectory }: TarvixGlobalConfiguration,
  source: TarvixTorrentConfiguration,
): TarvixTorrentConfiguration {
  const { fileIndex, metadataTimeout, openingTimeout, showProgress, downloadSubfolder } = source;
  // The order decides: the settings come first, the source's five options replace theirs, and the
  // two values from the top level come last. A source with maxCache 1 and fileIndex 4 thus keeps
  // its index but gets the maxCache of the settings. An empty subfolder becomes null.
  return {
    ...torrent,
    fileIndex,
    metadataTimeout,
    openingTimeout,
    showProgress,
    downloadSubfolder: downloadSubfolder || null,
    downloadCompleteTorrents,
    downloadDirectory,
  };
}

/** Times have another name in the stored form. */
const timeKeys = {
  engineSwitchTimeout: "engineSwitchTimeoutMs",
  sessionRetention: "sessionRetentionMs",
  metadataTimeout: "metadataTimeoutMs",
  openingTimeout: "openingTimeoutMs",
} as const;

/** Belong to one source, or stand one level higher. */
const notStored = ["fileIndex", "downloadCompleteTorrents", "downloadDirectory", "downloadSubfolder"];

export function globalConfigurationToJson(configuration: TarvixGlobalConfiguration): JsonObject {
  const { torrent, torrentDownloads, networkBuffering } = configuration;
  const { useGlobalNetworkBufferingConfiguration, downloadCompleteTorrents, downloadDirectory } = configuration;
  // withStoredKeys renames the outer level alone, so a `buffering` object inside `torrent` is
  // written with its names unchanged.
  return {
    useGlobalNetworkBufferingConfiguration,
    downloadCompleteTorrents,
    downloadDirectory,
    torrent: withStoredKeys(torrent),
    networkBuffering,
    torrentDownloads: withStoredKeys(torrentDownloads),
  };
}

/** Each wrong or missing value takes its default. `torrentDefaults` stand in for a missing "torrent". */
export function globalConfigurationFromJson(
  json: JsonObject,
  torrentDefaults: TarvixTorrentConfiguration = defaultTorrentOptions,
): TarvixGlobalConfiguration {
  const { downloadDirectory, torrent, networkBuffering, torrentDownloads } = json;
  // Comparing with true makes a missing flag, or a text such as "true", read as false, which is
  // also the default of both.
  return {
    useGlobalNetworkBufferingConfiguration: json.useGlobalNetworkBufferingConfiguration === true,
    downloadCompleteTorrents: json.downloadCompleteTorrents === true,
    downloadDirectory: chosenDownloadDirectory(downloadDirectory),
    torrent: isJsonObject(torrent) ? torrentFromJson(torrent) : torrentDefaults,
    networkBuffering: isJsonObject(networkBuffering) ? readOver(defaultBuffering, networkBuffering) : defaultBuffering,
    torrentDownloads: isJsonObject(torrentDownloads) ? downloadsFromJson(torrentDownloads) : defaultTorrentDownloads,
  };
}

function torrentFromJson(json: JsonObject): TarvixTorrentConfiguration {
  // Should the text hold options of a single source, they are dropped here and take their
  // defaults.
  const stored = Object.fromEntries(Object.entries(json).filter(([key]) => !notStored.includes(key)));
  // readOver passes over nested objects, so this one is read separately. Null means that the
  // torrent has no buffering of its own.
  const { buffering } = json;
  return {
    ...readOver(defaultTorrentOptions, stored),
    buffering: isJsonObject(buffering) ? readOver(defaultBuffering, buffering) : null,
  };
}

function downloadsFromJson(json: JsonObject): TarvixTorrentDownloadsConfiguration {
  const read = readOver(defaultTorrentDownloads, json);
  // A stored 1 or less gives the default of 3, while 2 and above stay. The check follows the
  // truncation, so 1.9 counts as 1.
  const { maxConcurrentDownloads } = read.maxConcurrentDownloads > 1 ? read : defaultTorrentDownloads;
  return { ...read, maxConcurrentDownloads };
}

/** Takes the numbers and flags that are there over the defaults. */
function readOver<T extends object>(defaults: T, json: JsonObject): T {
  // Going through the defaults gives the result exactly their keys, which the cast below relies
  // on.
  const read = Object.entries(defaults).map(([name, usual]) => {
    const value = json[storedKey(name)];
    // Fractions are cut off, not rounded: 7.9 becomes 7. A missing value or a number written as
    // text isn't finite and gives the default.
    if (typeof usual === "number") return [name, Number.isFinite(value) ? Math.trunc(value as number) : usual];
    // A default that is neither number nor flag, such as null or an object, stays whatever the
    // JSON holds.
    return [name, typeof usual === "boolean" && typeof value === "boolean" ? value : usual];
  });
  return Object.fromEntries(read) as T;
}

function withStoredKeys(options: object): JsonObject {
  // The filter has to see the names as they are in the options, before they are changed.
  const stored = Object.entries(options).filter(([name]) => !notStored.includes(name));
  return Object.fromEntries(stored.map(([name, value]) => [storedKey(name), value]));
}

function storedKey(name: string): string {
  // sessionRetention becomes sessionRetentionMs; a name that isn't listed is stored as it is.
  return (timeKeys as Record<string, string>)[name] ?? name;
}
