import { type DownloadWait, downloadWaits } from "../../../shared/downloads/download_wait.ts";
import { pick } from "../../../ui_kit/index.ts";
import type { MediaAnalysis } from "../analysis/media_analysis.ts";
import type { MediaTrackSelection } from "../analysis/media_selection.ts";
import { keptText, keptTextNow } from "../kept_texts.ts";

export const mediaDownloadStates = [
  "queued",
  "analyzing",
  "downloading",
  "muxing",
  "paused",
  "completed",
  "failed",
  "cancelled",
] as const;
export type MediaDownloadTaskState = (typeof mediaDownloadStates)[number];

/** One download of a stream or a file from the web. Sizes in bytes. */
export interface MediaDownloadRecord {
  readonly id: string;
  readonly analysis: MediaAnalysis;
  readonly selection: MediaTrackSelection;
  /** A path, or the address of a granted folder. */
  readonly downloadDirectory: string;
  /** Of the finished files, in `downloadDirectory`. */
  readonly folderName: string;
  /** Milliseconds since the epoch. */
  readonly createdAt: number;
  /** Carried along; certificates are always verified. */
  readonly skipSsl: boolean;
  readonly state: MediaDownloadTaskState;
  /** The line that the user reads. */
  readonly status: string;
  /** Shown in place of `status`; it goes on by itself. */
  readonly waitsFor: DownloadWait | null;
  readonly downloadedBytes: number;
  /** 0: unknown. */
  readonly totalBytes: number;
  /** A second. */
  readonly speedBytes: number;
  readonly completedResources: number;
  /** 0: unknown. */
  readonly totalResources: number;
  /** 0 to 1, while video and sound are joined. */
  readonly processingProgress: number | null;
  readonly outputUri: string | null;
  readonly outputFileName: string | null;
  readonly subtitleUris: readonly string[];
  readonly error: string | null;
}

const runningStates: ReadonlySet<MediaDownloadTaskState> = new Set(["analyzing", "downloading", "muxing"]);

export function isRunningDownload({ state }: Pick<MediaDownloadRecord, "state">): boolean {
  return runningStates.has(state);
}

/** Whether it runs or waits for its turn. */
export function isActiveDownload(record: Pick<MediaDownloadRecord, "state">): boolean {
  return record.state === "queued" || isRunningDownload(record);
}

/** A new download has no status of its own yet. */
export function downloadStatusText({ status, waitsFor }: Pick<MediaDownloadRecord, "status" | "waitsFor">): string {
  if (waitsFor) return pick(...downloadWaits[waitsFor]);
  return status ? keptTextNow(status) : keptText("queued");
}

/** 0 to 1; 0 while the size is unknown. */
export function byteFraction({
  downloadedBytes,
  totalBytes,
}: Pick<MediaDownloadRecord, "downloadedBytes" | "totalBytes">): number {
  return totalBytes < 1 ? 0 : clampedFraction(downloadedBytes / totalBytes);
}

/** 0 to 1; 0 while their number is unknown. */
export function resourceFraction({
  completedResources,
  totalResources,
}: Pick<MediaDownloadRecord, "completedResources" | "totalResources">): number {
  return totalResources < 1 ? 0 : clampedFraction(completedResources / totalResources);
}

/** Of what the download is doing now, 0 to 1; null when it can't be told. */
export function webDownloadFraction(record: MediaDownloadRecord): number | null {
  if (record.state === "muxing" && record.processingProgress !== null)
    return clampedFraction(record.processingProgress);
  if (record.totalBytes > 0) return byteFraction(record);
  return record.totalResources >= 1 ? resourceFraction(record) : null;
}

function clampedFraction(value: number): number {
  return Math.min(1, Math.max(0, value));
}
