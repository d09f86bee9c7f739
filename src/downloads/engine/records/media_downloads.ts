import type { ReadonlySignal } from "@preact/signals";
import type { MediaAnalysis } from "../analysis/media_analysis.ts";
import type { MediaTrackSelection } from "../analysis/media_selection.ts";
import type { MediaDownloadRecord } from "./media_download_record.ts";

/** The downloads from the web, as their screens and the library see them. */
export interface MediaDownloads {
  /** In the order in which they were added. */
  readonly records: ReadonlySignal<readonly MediaDownloadRecord[]>;
  recordsNewestFirst(): readonly MediaDownloadRecord[];
  restoreDownloads(): Promise<void>;
  /** Fails with a `MediaAlreadyDownloadedNotice` for what is there. */
  addDownload(analysis: MediaAnalysis, selection: MediaTrackSelection, skipSsl: boolean): Promise<MediaDownloadRecord>;
  pauseDownload(id: string): Promise<void>;
  pauseAll(): Promise<void>;
  resumeDownload(id: string): Promise<void>;
  resumeAll(): Promise<void>;
  removeDownload(id: string, options: { deleteFiles: boolean }): Promise<void>;
}

declare module "../../../services/registry.ts" {
  interface Services {
    mediaDownloads: MediaDownloads;
  }
}
