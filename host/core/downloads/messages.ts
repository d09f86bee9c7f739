import type { DownloadFaultCode } from "../../../src/shared/downloads/download_faults.ts";
import type { NativeMediaDownloadTask } from "../../../src/shared/downloads/download_task.ts";
import type { DownloadWait } from "../../../src/shared/downloads/download_wait.ts";

export interface DownloadReport {
  readonly status: string;
  /** For the user. */
  readonly message: string;
  /** For the log. */
  readonly note: string;
  readonly waitsFor: DownloadWait | null;
  /** While files are merged, what is merged of them. */
  readonly downloadedBytes: number;
  /** 0: unknown. */
  readonly totalBytes: number;
  readonly completedResources: number;
  readonly totalResources: number;
}

/** The first message to a process gives it its task; a second one says that it may merge. */
export interface ToDownload {
  readonly task: NativeMediaDownloadTask;
}

export type FromDownload =
  | { readonly report: DownloadReport }
  | { readonly wantsToMerge: true }
  /** Null: all went well. */
  | { readonly end: { readonly code: DownloadFaultCode; readonly detail: string } | null };
