/*
 * Describes what is exchanged with the native core about torrents played, torrents downloaded in
 * the background and parsed HLS playlists. `playerRequests` go to the core and `playerAnswers`
 * come back. A playing torrent is named by the number `sessionId`, which the stop and the engine
 * switch repeat; a background download is named by the text `jobId`. index.ts keeps these answers
 * out of `appAnswers` and adds them in `fromCore`.
 */
import { bool, float64, int32, int64, list, type RecordOf, record, string, uint64 } from "../wire/index.ts";

// Durations are whole milliseconds, 0 standing for none; sizes are bytes.

export const TorrentFileSignalPiece = record("TorrentFileSignalPiece", {
  index: int64,
  /** Path inside the torrent. */
  name: string,
  length: uint64,
  isVideo: bool,
  isSubtitle: bool,
});
/**
 * The two flags are independent fields, so a file that is neither video nor subtitle has both
 * false.
 */
export type TorrentFileSignalPiece = RecordOf<typeof TorrentFileSignalPiece>;

/**
 * The field names tell type and order only, so no meaning should be read into them. It is used
 * just for `results` in `TorrentSearchResultsSignal`.
 */
const TorrentSearchResultSignalPiece = record("TorrentSearchResultSignalPiece", {
  firstText: string,
  secondText: string,
  firstNumber: int64,
  secondNumber: int64,
  unsignedNumber: uint64,
  thirdText: string,
});

/**
 * Element of `variants` in `HlsManifestParsedSignal`, its fields again named by type and order.
 */
const HlsVariantSignal = record("HlsVariantSignal", {
  firstText: string,
  firstNumber: int64,
  secondNumber: int64,
  thirdNumber: int64,
  fraction: float64,
  secondText: string,
  thirdText: string,
});

/**
 * Element of `renditions` in the same signal. None of its fields is optional, so all five texts
 * and three flags have to be present.
 */
const HlsRenditionSignal = record("HlsRenditionSignal", {
  firstText: string,
  secondText: string,
  thirdText: string,
  fourthText: string,
  fifthText: string,
  firstFlag: bool,
  secondFlag: bool,
  thirdFlag: bool,
});

/**
 * "None" is written in two ways: signed fields such as `safFd` use -1, while the unsigned
 * durations can't hold that and use 0. A stop at a minute and a half in a film of unknown length
 * therefore has `positionMs` 90000 and `durationMs` 0. index.ts spreads this object last into
 * `toCore`, so a key that another group also has would silently replace that group's record.
 */
export const playerRequests = {
  StartTorrentSignal: record("StartTorrentSignal", {
    sessionId: int64,
    /** Magnet link or path of a .torrent file. */
    source: string,
    cacheDir: string,
    completeDir: string,
    /** -1 when none. */
    safFd: int64,
    safDocumentUri: string,
    /** -1 lets the core choose. */
    fileIndex: int32,
    maxCache: uint64,
    maxTotalCache: uint64,
    minFreeSpace: uint64,
    initialBuffer: uint64,
    lookAhead: uint64,
    resumePositionMs: uint64,
    durationMs: uint64,
    persistentCache: bool,
    clearCacheOnStop: bool,
    completeDownload: bool,
    discoverExternalSubtitles: bool,
  }),
  StopTorrentSignal: record("StopTorrentSignal", { sessionId: int64, positionMs: uint64, durationMs: uint64 }),
  PrepareTorrentEngineSwitchSignal: record("PrepareTorrentEngineSwitchSignal", {
    sessionId: int64,
    positionMs: uint64,
    durationMs: uint64,
    bufferBytes: uint64,
    timeoutMs: uint64,
  }),
  StartBackgroundTorrentDownloadSignal: record("StartBackgroundTorrentDownloadSignal", {
    jobId: string,
    requestId: int64,
    source: string,
    workDir: string,
    outputDir: string,
    safFd: int64,
    safDocumentUri: string,
    firstFileIndex: int32,
    fileIndexes: list(int32),
    safFds: list(int64),
    safDocumentUris: list(string),
    maxCache: uint64,
    maxTotalCache: uint64,
    minFreeSpace: uint64,
    initialBuffer: uint64,
    lookAhead: uint64,
    /** Always true. */
    flagA: bool,
    /** Always false. */
    flagB: bool,
  }),
  StopBackgroundTorrentDownloadSignal: record("StopBackgroundTorrentDownloadSignal", { jobId: string }),
} as const;

/**
 * Some answers call their number `id` and others `sessionId`, so code that handles several kinds
 * must look for both. A failed download has its reason joined to `state`, as in "failed:disk", so
 * test how the text begins instead of comparing the whole.
 */
export const playerAnswers = {
  HlsManifestParsedSignal: record("HlsManifestParsedSignal", {
    id: int64,
    flag: bool,
    variants: list(HlsVariantSignal),
    renditions: list(HlsRenditionSignal),
    texts: list(string),
    text: string,
  }),
  /** `state` "complete", "insufficientSpace", "cacheInsufficientSpace", "failed:" and a reason, else progress. */
  TorrentDownloadStatusSignal: record("TorrentDownloadStatusSignal", {
    id: int64,
    fileIndex: int64,
    state: string,
    downloadedBytes: uint64,
    totalBytes: uint64,
    path: string,
    fileName: string,
  }),
  TorrentErrorSignal: record("TorrentErrorSignal", { id: int64, message: string }),
  TorrentMetadataSignal: record("TorrentMetadataSignal", {
    id: int64,
    name: string,
    totalSize: uint64,
    files: list(TorrentFileSignalPiece),
  }),
  TorrentSearchResultsSignal: record("TorrentSearchResultsSignal", {
    id: int64,
    text: string,
    results: list(TorrentSearchResultSignalPiece),
    texts: list(string),
  }),
  TorrentStatusSignal: record("TorrentStatusSignal", {
    sessionId: int64,
    state: string,
    progress: float64,
    /** Bytes a second. */
    downloadSpeed: uint64,
    streamUrl: string,
    fileName: string,
    connectedSeeders: uint64,
    connectedLeechers: uint64,
    knownPeers: uint64,
  }),
  TorrentSubtitleSignal: record("TorrentSubtitleSignal", {
    sessionId: int64,
    fileIndex: int64,
    name: string,
    language: string,
    format: string,
    path: string,
    state: string,
    progress: float64,
  }),
} as const;
