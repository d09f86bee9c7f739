import type { ReadonlySignal } from "@preact/signals";
import type { CastSubtitleTrack } from "../cast/models/cast_media_request.ts";
import type { EventStream } from "../cast/models/cast_protocol_controller.ts";
import type { CastSessionState } from "../cast/models/cast_session_state.ts";
import type { UniversalCastController } from "../cast/universal/universal_cast_controller.ts";
import type { InfoMedia } from "../content_engine/options/info_media.ts";
import type { TarvixDataSource } from "../player_kit/sources/data_source.ts";
import type { ItemBox } from "../shared/messages/index.ts";
import type { CastGateway } from "./gateway/cast_gateway.ts";
import type {
  CastConnectionChange,
  CastPreparationPhase,
  CastPreparationStatus,
  TorrentCastStatus,
} from "./session/cast_statuses.ts";

declare module "../services/registry.ts" {
  interface Services {
    /** Only on devices that can cast. */
    castSessionController: CastSessionController;
    /** With the one before. */
    universalCastController: UniversalCastController;
    castGateway: CastGateway;
  }
}

export type DownloadPreparationPhase = Extract<
  CastPreparationPhase,
  "resolvingDownloadSource" | "analyzingDownloadSource" | "preparingDownloadOptions"
>;

export interface TorrentCast {
  readonly link: string;
  readonly fileIndex: number;
  readonly fileName: string;
  /** Null for a torrent that belongs to no title. */
  readonly item: ItemBox | null;
  readonly title: string;
  /** Beside those that the torrent holds. */
  readonly subtitles?: readonly CastSubtitleTrack[];
}

export interface LocalFileCast {
  /** A path or a "content://" address. */
  readonly path: string;
  readonly title: string;
  /** The second line on the receiver. */
  readonly subtitle?: string | null;
  readonly subtitles: readonly CastSubtitleTrack[];
}

/** The ways to play the title on the receiver. */
export interface CastSources {
  readonly options: readonly InfoMedia[];
  /** Null: none of them plays or is being tried. */
  readonly selectedIndex: number | null;
}

/** What the rest of the application asks of casting. */
export interface CastSessionController {
  /** As the receiver last reported it. */
  readonly session: ReadonlySignal<CastSessionState>;
  readonly sessionConnected: ReadonlySignal<boolean>;
  /** Receivers can be looked for. */
  readonly castReady: ReadonlySignal<boolean>;
  /** Something is on its way to the receiver. */
  readonly preparing: ReadonlySignal<boolean>;
  readonly castPreparation: ReadonlySignal<CastPreparationStatus | null>;
  readonly downloadPreparation: ReadonlySignal<CastPreparationStatus | null>;
  readonly torrentStatus: ReadonlySignal<TorrentCastStatus | null>;
  /** Null unless there are several to choose from. */
  readonly sources: ReadonlySignal<CastSources | null>;
  readonly connectionChanges: EventStream<CastConnectionChange>;

  /** Null when no receiver is connected whose name the user chose. */
  connectedReceiverName(): string | null;
  /** Height kept free above the bottom edge, in logical pixels. */
  castBarsBottomInset(): number;
  /** Tells the user when there is none. */
  ensureReceiverReady(): boolean;

  /** Casts the option of the title that is being played, or the next one that works. */
  castItemOptions(index: number): Promise<void>;
  /** Each answers whether the receiver plays it; the user has been told otherwise. */
  castTorrent(cast: TorrentCast): Promise<boolean>;
  castLocalFile(cast: LocalFileCast): Promise<boolean>;
  castOpenContent(source: TarvixDataSource, title: string): Promise<boolean>;

  switchToCastOption(index: number): void;
  cancelCastPreparation(): void;

  showTorrentReadingMetadata(title: string): void;
  clearPreparationStatus(): void;
  showPreparationStatus(phase: DownloadPreparationPhase, title: string, detail: string): void;
  clearDownloadPreparation(): void;
}
