import type { ReadonlySignal } from "@preact/signals";
import type { TarvixDataSource } from "../player/sources/data_source.ts";
import type { ItemBox } from "../shared/messages/index.ts";

declare module "../services/registry.ts" {
  interface Services {
    /** Only on devices that can cast. */
    castSessionController: CastSessionController;
  }
}

export type DownloadPreparationPhase =
  "resolvingDownloadSource" | "analyzingDownloadSource" | "preparingDownloadOptions";

export interface TorrentCast {
  readonly link: string;
  readonly fileIndex: number;
  readonly fileName: string;
  readonly item: ItemBox;
  readonly title: string;
}

/** What the rest of the application asks of casting. */
export interface CastSessionController {
  readonly sessionConnected: ReadonlySignal<boolean>;
  /** Null when no receiver is connected. */
  connectedReceiverName(): string | null;
  /** Height kept free above the bottom edge, in logical pixels. */
  castBarsBottomInset(): number;
  /** Casts the option of the title that is being played. */
  castItemOptions(index: number): Promise<void>;
  castTorrent(cast: TorrentCast): Promise<boolean>;
  /** Answers whether the receiver plays it; the user has been told otherwise. */
  castOpenContent(source: TarvixDataSource, title: string): Promise<boolean>;
  showTorrentReadingMetadata(title: string): void;
  clearPreparationStatus(): void;
  showPreparationStatus(phase: DownloadPreparationPhase, title: string, detail: string): void;
  clearDownloadPreparation(): void;
}
