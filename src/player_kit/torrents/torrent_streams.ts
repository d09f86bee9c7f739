import { findOrNull } from "../../services/registry.ts";
import type {
  TarvixTorrentDownloadStatus,
  TarvixTorrentFile,
  TarvixTorrentMetadata,
  TarvixTorrentPeerStats,
  TarvixTorrentProgress,
  TarvixTorrentSubtitle,
} from "../../shared/torrent_status.ts";
import type { TarvixTorrentConfiguration } from "../sources/torrent_options.ts";

/** Milliseconds; null when unknown. */
export interface PlaybackPlace {
  readonly position: number | null;
  readonly duration: number | null;
}

export interface TorrentStreamListener {
  onMetadata?(metadata: TarvixTorrentMetadata): void;
  onProgress?(progress: TarvixTorrentProgress): void;
}

/** What the engine tells of the session that runs. */
export interface TorrentSessionListener {
  onPeerStats(stats: TarvixTorrentPeerStats): void;
  onSubtitle(subtitle: TarvixTorrentSubtitle): void;
  onDownloadStatus(status: TarvixTorrentDownloadStatus): void;
}

/** What the player needs of the torrent engine, which streams one torrent at a time to a local address. */
export interface TorrentStreams {
  /** Takes the place of the session that runs. */
  startTorrentStream(
    url: string,
    options: TarvixTorrentConfiguration,
    session: TorrentStreamListener & PlaybackPlace,
  ): Promise<string>;
  /** The address of a session that already serves this torrent with such options; null when there is none. */
  joinTorrentStream(url: string, options: TarvixTorrentConfiguration): Promise<string | null>;
  /** Ends whatever runs. */
  stopTorrentSession(place?: PlaybackPlace): Promise<void>;
  /** Ends the session only when it is the player's own and of this torrent. */
  stopTorrentSessionIfOwned(url: string, place: PlaybackPlace): Promise<boolean>;
  noteTorrentPlaybackPosition(place: PlaybackPlace): void;
  /** Has the data that the next engine will read first; false when there was none to wait for. */
  prepareTorrentEngineSwitch(
    bufferBytes: number,
    place: PlaybackPlace,
    timeoutMs: number,
    onProgress?: (progress: TarvixTorrentProgress) => void,
  ): Promise<boolean>;
  /** Until the answered function is called. */
  listen(listener: TorrentSessionListener): () => void;
  /** The subtitle files of the session, as far as they are known. */
  torrentSubtitles(): readonly TarvixTorrentSubtitle[];
  /** Names the folder of a torrent's whole copy. */
  torrentStorageKey(url: string): Promise<string>;
}

/** A torrent in the queue of downloads. */
export interface QueuedTorrent {
  /** Empty until they are known. */
  readonly files: readonly TarvixTorrentFile[];
  readonly downloadDirectory: string;
  readonly storageKey: string;
  /** Where the finished files lie, by their index in the torrent. */
  readonly downloadPaths: ReadonlyMap<number, string>;
}

/** How far a torrent in the queue has come. Sizes in bytes. */
export interface QueuedTorrentProgress {
  readonly isComplete: boolean;
  readonly downloadedBytes: number;
  readonly totalBytes: number;
}

/** What the player needs of the queue of torrent downloads. */
export interface TorrentQueue {
  /** Null when it isn't in the queue. */
  progressForSource(url: string): QueuedTorrentProgress | null;
  findTorrentTaskForSource(url: string): Promise<QueuedTorrent | null>;
  /** The player is done with this torrent. */
  releasePlayerFromTorrentTask(url: string): Promise<void>;
}

declare module "../../services/registry.ts" {
  interface Services {
    torrentStreams: TorrentStreams;
    torrentQueue: TorrentQueue;
  }
}

/** Null where torrents can't be played. */
export const torrentStreams = () => findOrNull("torrentStreams");
export const torrentQueue = () => findOrNull("torrentQueue");
