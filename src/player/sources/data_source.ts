import type { TarvixQualityFirst } from "../settings/engine_preference.ts";
import type { TarvixSubtitlesSource } from "../subtitles/subtitle_source.ts";
import type { TarvixNetworkBufferingConfiguration } from "./buffering.ts";
import { sanitizeHeaders } from "./headers.ts";
import type { TarvixDataSourceType, TarvixVideoFormat } from "./source_kinds.ts";
import { defaultTorrentOptions, type TarvixTorrentConfiguration } from "./torrent_options.ts";

export interface TarvixNotificationConfiguration {
  readonly showNotification: boolean;
  readonly title: string | null;
  readonly imageUrl: string | null;
  readonly activityName: string | null;
}

export interface TarvixDrmConfiguration {
  readonly drmType: "widevine";
  readonly licenseUrl: string;
  readonly headers: ReadonlyMap<string, string> | null;
}

/** One thing to play. Its headers are secret: never log it. */
export interface TarvixDataSource {
  readonly type: TarvixDataSourceType;
  /** Address, path, magnet link or path of a .torrent file. */
  readonly url: string;
  readonly bufferingConfiguration: TarvixNetworkBufferingConfiguration;
  readonly subtitles: readonly TarvixSubtitlesSource[] | null;
  /** Nothing is remembered of a live stream. */
  readonly liveStream: boolean;
  /** Carried along; certificates are always verified. */
  readonly skipSsl: boolean | null;
  readonly programDateTimeMinutes: number;
  readonly headers: ReadonlyMap<string, string> | null;
  readonly useManifestSubtitles: boolean;
  readonly useManifestVideoTracks: boolean;
  readonly useManifestAudioTracks: boolean;
  /** Of a memory source. */
  readonly bytes: Uint8Array | null;
  readonly notificationConfiguration: TarvixNotificationConfiguration;
  readonly videoFormat: TarvixVideoFormat | null;
  /** Downloaded from the address when null. */
  readonly manifestContent: string | null;
  readonly manifestUrl: string | null;
  /** Without the dot. */
  readonly videoExtension: string | null;
  readonly drmConfiguration: TarvixDrmConfiguration | null;
  readonly qualityFirst: TarvixQualityFirst;
  /** Gain above 1. */
  readonly volumeBoost: number | null;
  readonly torrentConfiguration: TarvixTorrentConfiguration;
  /** What its progress and choices are remembered under, in place of its address. */
  readonly memoryKey: string | null;
}

type Given = Pick<TarvixDataSource, "type" | "url" | "bufferingConfiguration"> & Partial<TarvixDataSource>;

export function createDataSource(given: Given): TarvixDataSource {
  return {
    subtitles: null,
    liveStream: false,
    skipSsl: null,
    programDateTimeMinutes: 0,
    useManifestSubtitles: true,
    useManifestVideoTracks: true,
    useManifestAudioTracks: true,
    bytes: null,
    notificationConfiguration: { showNotification: false, title: null, imageUrl: null, activityName: null },
    videoFormat: null,
    manifestContent: null,
    manifestUrl: null,
    videoExtension: null,
    drmConfiguration: null,
    qualityFirst: "auto",
    volumeBoost: null,
    torrentConfiguration: defaultTorrentOptions,
    memoryKey: null,
    ...given,
    headers: sanitizeHeaders(given.headers ?? null),
  };
}
