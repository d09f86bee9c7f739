/*
 * Describes one thing to play as a read-only record and derives from it what depends on its kind.
 * Records are built by createDataSource, which fills in defaults and cleans the headers; a change
 * means building a copy through it again. Whether a source is a torrent is decided in one place,
 * by type or address, and the choice of buffering and of the source to go back to both rest on
 * that answer. Identity is worked out separately, from the address text, so that magnet links can
 * be compared by their hash.
 */
import { rewindSeconds } from "../../shared/items/resume.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import { percentDecoded } from "../../shared/web_address.ts";
import type { TarvixNetworkBufferingConfiguration } from "./buffering.ts";
import { sanitizeHeaders } from "./headers.ts";
import { isTorrentUri, type TarvixDataSourceType, type TarvixVideoFormat } from "./source_kinds.ts";
import type { TarvixSubtitlesSource } from "./subtitle_source.ts";
import { defaultTorrentOptions, type TarvixTorrentConfiguration } from "./torrent_options.ts";

/**
 * The type below is derived from this list, so a new quality is added here; whatever maps
 * qualities to tracks must then cover it too.
 */
export const forcedQualities = ["auto", "low", "medium", "high"] as const;
export type TarvixQualityFirst = (typeof forcedQualities)[number];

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

export interface TarvixVolumeBoost {
  /** Above 1. */
  readonly gain: number;
}

/** One thing to play. Its headers are secret: never log it. */
export interface TarvixDataSource extends RememberedSource {
  readonly type: TarvixDataSourceType;
  /** Address, path, magnet link or path of a .torrent file. */
  readonly url: string;
  /**
   * For a torrent, the buffering in its torrent options goes before this one; effectiveBuffering
   * makes that choice.
   */
  readonly bufferingConfiguration: TarvixNetworkBufferingConfiguration;
  readonly subtitles: readonly TarvixSubtitlesSource[] | null;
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
  readonly volumeBoost: TarvixVolumeBoost | null;
  /**
   * Filled in for every source, not just torrents, so a copy that gets a magnet link as its
   * address has options already.
   */
  readonly torrentConfiguration: TarvixTorrentConfiguration;
}

/**
 * Only these three fields have no default.
 */
type Given = Pick<TarvixDataSource, "type" | "url" | "bufferingConfiguration"> & Partial<TarvixDataSource>;

/** Also makes changed copies: `createDataSource({ ...source, url })`. */
export function createDataSource(given: Given): TarvixDataSource {
  // The order counts: what is given overrides the defaults, and the cleaned headers come last so
  // that they replace the raw ones. Cleaning headers that are already clean changes nothing, so
  // copies of copies are fine.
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
    titleKey: null,
    rememberAudio: false,
    ...given,
    headers: sanitizeHeaders(given.headers ?? null),
  };
}

/** An address alone; the lists in its manifest are not used. */
export function networkDataSource(
  url: string,
  bufferingConfiguration: TarvixNetworkBufferingConfiguration,
  videoFormat: TarvixVideoFormat | null = null,
): TarvixDataSource {
  return createDataSource({
    type: "network",
    url,
    bufferingConfiguration,
    videoFormat,
    useManifestSubtitles: false,
    useManifestVideoTracks: false,
    useManifestAudioTracks: false,
  });
}

export function isTorrent(source: Pick<TarvixDataSource, "type" | "url">): boolean {
  // The address alone is enough: a source of type "network" with a magnet link counts as a
  // torrent.
  return source.type === "torrent" || isTorrentUri(source.url);
}

export function effectiveBuffering(source: TarvixDataSource): TarvixNetworkBufferingConfiguration {
  // A torrent without buffering of its own falls through to that of the source; for any other
  // source the torrent options are ignored.
  return (isTorrent(source) && source.torrentConfiguration.buffering) || source.bufferingConfiguration;
}

/** The same for every link to the same torrent. */
export function sourceIdentity({ type, url }: Pick<TarvixDataSource, "type" | "url">): string {
  const address = url.trim();
  // The hash may stand anywhere among the parameters; the name and trackers around it are ignored.
  const hash = address.startsWith("magnet:") ? /[?&]xt=urn:btih:([^&]+)/i.exec(address)?.[1] : undefined;
  // Decoded before it is lowered, so "%41BC" and "abc" agree. With a hash the type is left out; a
  // .torrent path has none here and is known by type and address.
  return hash === undefined ? `${type}:${address}` : `torrent:${percentDecoded(hash).toLowerCase()}`;
}

/** Keeps the last source that can be streamed as a torrent. */
export function preferTorrentSource(previous: TarvixDataSource | null, next: TarvixDataSource): TarvixDataSource {
  // The first source is taken whatever it is; after that only a torrent replaces it.
  return previous === null || isTorrent(next) ? next : previous;
}

/** A little before the saved position. Milliseconds. */
export function resumePosition(savedMs: number): number {
  return Math.max(0, savedMs - rewindSeconds * 1000);
}
