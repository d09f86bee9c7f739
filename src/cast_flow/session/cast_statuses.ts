import type { CastConnectionState } from "../../cast/models/cast_session_state.ts";

/** What goes on before the receiver plays, in the order in which it mostly happens. */
export type CastPreparationPhase =
  | "searchingSources"
  | "checkingSource"
  | "preparingMedia"
  | "preparingTracks"
  | "sendingToReceiver"
  | "retryingConnection"
  | "tryingNextSource"
  | "receiverBuffering"
  | "resolvingDownloadSource"
  | "analyzingDownloadSource"
  | "preparingDownloadOptions";

export interface CastPreparationStatus {
  readonly phase: CastPreparationPhase;
  /** May be empty, as the detail. */
  readonly title: string;
  readonly detail: string;
  /** Such as "2/5"; null with a single source. */
  readonly counter: string | null;
}

export type TorrentCastPhase =
  | "readingMetadata"
  | "connectingPeers"
  | "preparingFragments"
  | "preparingTracks"
  | "sendingToReceiver"
  | "receiverBuffering"
  | "transmitting"
  | "stopped";

export interface TorrentCastStatus {
  readonly title: string;
  readonly phase: TorrentCastPhase;
  /** 0 to 1. */
  readonly progress: number;
  /** Bytes per second. */
  readonly downloadSpeed: number;
  readonly connectedSeeders: number;
  readonly connectedLeechers: number;
  readonly knownPeers: number;
}

/** For whoever tells the user about the connection. */
export interface CastConnectionChange {
  readonly connection: CastConnectionState;
  readonly previous: CastConnectionState;
  /** Trimmed; null when neither state names a receiver. */
  readonly receiverName: string | null;
  /** The receiver is gone, but what is being prepared will reach it again: nothing to report. */
  readonly keepsPreparing: boolean;
}
