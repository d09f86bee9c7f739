/** How a torrent is streamed. Sizes in bytes, times in milliseconds. */
export interface TorrentStreamOptions {
  readonly maxCache: number;
  readonly maxTotalCache: number;
  readonly minFreeSpace: number;
  /** Before the stream is ready. */
  readonly initialBuffer: number;
  readonly lookAhead: number;
  /** -1 leaves the choice to the native engine. */
  readonly fileIndex: number;
  /** For the whole start; 0: without limit. */
  readonly metadataTimeout: number;
  readonly persistentCache: boolean;
  readonly clearCacheOnStop: boolean;
  readonly downloadCompleteTorrents: boolean;
  readonly downloadDirectory: string | null;
  /** Null: named after the torrent's storage key. */
  readonly downloadSubfolder: string | null;
  readonly discoverExternalSubtitles: boolean;
}

export function checkStreamOptions(options: TorrentStreamOptions): void {
  const { maxCache, maxTotalCache, minFreeSpace, initialBuffer, lookAhead, fileIndex, metadataTimeout } = options;
  const isValid =
    maxCache >= 1 &&
    maxTotalCache >= maxCache &&
    minFreeSpace >= 0 &&
    initialBuffer >= 1 &&
    lookAhead >= 1 &&
    fileIndex >= -1 &&
    metadataTimeout >= 0;
  if (!isValid) throw new RangeError("Invalid torrent streaming options");
}

/** The same text for options that one session can serve. */
export function torrentOptionsKey(options: TorrentStreamOptions): string {
  return [
    options.maxCache,
    options.maxTotalCache,
    options.minFreeSpace,
    options.initialBuffer,
    options.lookAhead,
    options.fileIndex,
    options.persistentCache,
    options.clearCacheOnStop,
    options.downloadCompleteTorrents,
    options.downloadDirectory,
    options.downloadSubfolder,
    options.discoverExternalSubtitles,
  ].join("|");
}

export const metadataOptions: TorrentStreamOptions = {
  maxCache: 16_777_216,
  maxTotalCache: 67_108_864,
  minFreeSpace: 0,
  initialBuffer: 1_048_576,
  lookAhead: 4_194_304,
  fileIndex: -1,
  metadataTimeout: 240_000,
  persistentCache: true,
  clearCacheOnStop: false,
  downloadCompleteTorrents: false,
  downloadDirectory: null,
  downloadSubfolder: null,
  discoverExternalSubtitles: false,
};

/** A size or a time for a message: whole, and 0 for none. */
export function toUnsigned(value: number | null): bigint {
  return BigInt(Math.max(0, Math.trunc(value ?? 0)));
}
