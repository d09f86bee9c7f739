import { send } from "../../core_bridge/index.ts";
import type { TarvixTorrentFile, TarvixTorrentSubtitle } from "../../shared/torrent_status.ts";
import type { CompleteDownloadTarget, SafCopy } from "./complete_copy.ts";
import type { SubtitlePlace } from "./session_subtitles.ts";
import { type TorrentStreamOptions, toUnsigned } from "./stream_options.ts";
import { torrentStorageKey } from "./torrent_sources.ts";

/** Milliseconds; null when unknown. */
export interface PlaybackPlace {
  readonly position: number | null;
  readonly duration: number | null;
}

/** One torrent that is streamed to a player. */
export interface StreamSession {
  readonly generation: number;
  readonly source: string;
  readonly storageKey: string;
  readonly optionsKey: string;
  readonly copy: SafCopy | null;
  readonly outcome: PromiseWithResolvers<string>;
  readonly subtitles: Map<number, TarvixTorrentSubtitle>;
  /** The path of the video that plays; empty until it is known. */
  video: string;
  /** By their index, once the first of them is reported. */
  subtitlePlaces: ReadonlyMap<number, SubtitlePlace> | null;
  /** Empty until they are known. */
  files: readonly TarvixTorrentFile[];
  /** Null until it is ready. */
  address: string | null;
  place: PlaybackPlace;
}

export async function isOfTorrent({ source, storageKey }: StreamSession, other: string): Promise<boolean> {
  return other === source || (await torrentStorageKey(other)) === storageKey;
}

interface StreamRequest {
  /** What the core reads the torrent from. */
  readonly reference: string;
  readonly cacheDir: string;
  readonly options: TorrentStreamOptions;
  readonly complete: CompleteDownloadTarget;
}

export function sendStart(
  { generation, place }: StreamSession,
  { reference, cacheDir, options, complete }: StreamRequest,
): void {
  send("StartTorrentSignal", {
    sessionId: generation,
    source: reference,
    cacheDir,
    completeDir: complete.folder,
    safFd: complete.target?.fd ?? -1,
    safDocumentUri: complete.target?.documentUri ?? "",
    fileIndex: options.fileIndex,
    maxCache: toUnsigned(options.maxCache),
    maxTotalCache: toUnsigned(options.maxTotalCache),
    minFreeSpace: toUnsigned(options.minFreeSpace),
    initialBuffer: toUnsigned(options.initialBuffer),
    lookAhead: toUnsigned(options.lookAhead),
    resumePositionMs: toUnsigned(place.position),
    durationMs: toUnsigned(place.duration),
    persistentCache: options.persistentCache,
    clearCacheOnStop: options.clearCacheOnStop,
    completeDownload: complete.enabled,
    discoverExternalSubtitles: options.discoverExternalSubtitles,
  });
}
