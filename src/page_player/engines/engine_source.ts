import type { TarvixVolumeBoost } from "../../player_kit/sources/data_source.ts";
import type { TarvixVideoFormat } from "../../player_kit/sources/source_kinds.ts";
import { fileAddress } from "../../shared/file_address.ts";
import {
  defaultNativeViewConfiguration,
  type TarvixNativeViewConfiguration,
} from "../configuration/player_configuration.ts";

export type DataSourceType = "asset" | "network" | "file";

/** A rendition of an adaptive stream; null where it isn't known. */
export interface TrackParameters {
  readonly width: number | null;
  readonly height: number | null;
  readonly bitrate: number | null;
}

/** What an engine is given to play. Times in milliseconds. Its headers are secret: never log it. */
export interface DataSource {
  readonly sourceType: DataSourceType;
  /** A network address, or the address of a file. */
  readonly uri: string | null;
  readonly formatHint: TarvixVideoFormat | null;
  readonly asset: string | null;
  readonly package: string | null;
  readonly headers: ReadonlyMap<string, string> | null;
  readonly useCache: boolean;
  /** Carried along; certificates are always verified. */
  readonly skipSsl: boolean | null;
  readonly maxCacheSize: number;
  readonly maxCacheFileSize: number;
  readonly cacheKey: string | null;
  readonly showNotification: boolean;
  readonly title: string | null;
  readonly author: string | null;
  readonly imageUrl: string | null;
  readonly notificationChannelName: string | null;
  readonly licenseUrl: string | null;
  readonly certificateUrl: string | null;
  readonly drmHeaders: ReadonlyMap<string, string> | null;
  readonly activityName: string | null;
  readonly clearKey: string | null;
  readonly videoExtension: string | null;
  readonly disableProgramDateTimeLabel: boolean;
  readonly programDateTimeMinutes: number;
  readonly nativeViewConfiguration: TarvixNativeViewConfiguration;
  readonly volumeBoost: TarvixVolumeBoost | null;
  /** A torrent, played through its local address. */
  readonly localStream: boolean;
  readonly liveStream: boolean;
  readonly trackParameters: readonly TrackParameters[] | null;
  readonly initialPosition: number | null;
}

const emptySource: Omit<DataSource, "sourceType"> = {
  uri: null,
  formatHint: null,
  asset: null,
  package: null,
  headers: null,
  useCache: false,
  skipSsl: null,
  maxCacheSize: 0,
  maxCacheFileSize: 0,
  cacheKey: null,
  showNotification: false,
  title: null,
  author: null,
  imageUrl: null,
  notificationChannelName: null,
  licenseUrl: null,
  certificateUrl: null,
  drmHeaders: null,
  activityName: null,
  clearKey: null,
  videoExtension: null,
  disableProgramDateTimeLabel: false,
  programDateTimeMinutes: 0,
  nativeViewConfiguration: defaultNativeViewConfiguration,
  volumeBoost: null,
  localStream: false,
  liveStream: false,
  trackParameters: null,
  initialPosition: null,
};

export type NetworkSourceOptions = Partial<Omit<DataSource, "sourceType" | "uri" | "useCache">>;
export type FileSourceOptions = Partial<
  Pick<
    DataSource,
    | "formatHint"
    | "headers"
    | "skipSsl"
    | "showNotification"
    | "title"
    | "imageUrl"
    | "activityName"
    | "volumeBoost"
    | "initialPosition"
  >
>;

export function networkSource(uri: string, options: NetworkSourceOptions = {}): DataSource {
  return { ...emptySource, ...options, sourceType: "network", uri };
}

/** A path becomes a file address; what already is an address stays. */
export function fileSource(path: string, options: FileSourceOptions = {}): DataSource {
  return { ...emptySource, ...options, sourceType: "file", uri: path.includes("://") ? path : fileAddress(path) };
}

/** Events carry it, so that those of an earlier source can be told apart. */
export function dataSourceKey({ uri, formatHint }: Pick<DataSource, "uri" | "formatHint">): string {
  return formatHint === null ? `${uri}` : `${uri}:${formatHint}`;
}
