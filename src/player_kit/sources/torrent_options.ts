/*
 * Describes the settings for streaming a torrent and supplies one complete set of defaults. Every
 * field is required and readonly, so a caller who wants another value builds a new object, for
 * instance by spreading the defaults, and an absent choice is stated as null or -1.
 */
import type { TarvixNetworkBufferingConfiguration } from "./buffering.ts";

/** How a torrent is streamed. Sizes in bytes, times in milliseconds; a time of 0 leaves it to the engine. */
export interface TarvixTorrentConfiguration {
  readonly buffering: TarvixNetworkBufferingConfiguration | null;
  readonly maxCache: number;
  readonly maxTotalCache: number;
  readonly minFreeSpace: number;
  readonly initialBuffer: number;
  readonly lookAhead: number;
  readonly engineSwitchBuffer: number;
  readonly engineSwitchTimeout: number;
  readonly sessionRetention: number;
  /** -1: none chosen. */
  readonly fileIndex: number;
  readonly metadataTimeout: number;
  readonly openingTimeout: number;
  readonly persistentCache: boolean;
  readonly clearCacheOnStop: boolean;
  readonly showProgress: boolean;
  readonly downloadCompleteTorrents: boolean;
  readonly downloadDirectory: string | null;
  readonly downloadSubfolder: string | null;
  readonly discoverExternalSubtitles: boolean;
}

/**
 * The sizes are whole binary units: maxCache is 250 MiB (250 × 1,048,576), maxTotalCache and
 * minFreeSpace are 1 GiB, lookAhead is 192 MiB and so fits within maxCache, engineSwitchBuffer is
 * 32 MiB and initialBuffer 8 MiB.
 */
export const defaultTorrentOptions: TarvixTorrentConfiguration = {
  buffering: null,
  maxCache: 262_144_000,
  maxTotalCache: 1_073_741_824,
  minFreeSpace: 1_073_741_824,
  initialBuffer: 8_388_608,
  lookAhead: 201_326_592,
  engineSwitchBuffer: 33_554_432,
  engineSwitchTimeout: 15_000,
  sessionRetention: 120_000,
  fileIndex: -1,
  metadataTimeout: 240_000,
  openingTimeout: 120_000,
  persistentCache: true,
  clearCacheOnStop: false,
  showProgress: true,
  downloadCompleteTorrents: false,
  downloadDirectory: null,
  downloadSubfolder: null,
  discoverExternalSubtitles: true,
};
