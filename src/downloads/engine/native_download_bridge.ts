import { send, signalStream } from "../../core_bridge/index.ts";
import { type DownloadFaultCode, downloadFaults } from "../../shared/downloads/download_faults.ts";
import { downloadTaskToJson, type NativeMediaDownloadTask } from "../../shared/downloads/download_task.ts";
import { type DownloadWait, downloadWaitOf } from "../../shared/downloads/download_wait.ts";
import { parseJsonOrNull } from "../../shared/json/ordered_json.ts";
import { integerOr, objectOrEmpty } from "../../shared/json/value_or_default.ts";
import { log } from "../../shared/log.ts";
import type { FromCore } from "../../shared/messages/index.ts";
import { ExplainedError, pick } from "../../ui_kit/index.ts";

/** What the run of a download needs of the native core. */
export type NativeDownloader = Pick<NativeMediaDownloadBridge, "startNativeDownload" | "cancelNativeDownload">;

export interface NativeMediaDownloadProgress {
  /** Such as "sizing", "progress" or "muxing". */
  readonly status: string;
  /** While files are merged, what is merged of them. */
  readonly downloadedBytes: number;
  /** 0: unknown. */
  readonly totalBytes: number;
  /** For the user; may be empty. */
  readonly message: string;
  readonly completedResources: number;
  readonly totalResources: number;
  readonly waitsFor: DownloadWait | null;
}

export class NativeMediaDownloadFailure extends ExplainedError {
  readonly cancelled: boolean;

  constructor(message: string, cancelled: boolean) {
    super(message);
    this.name = "NativeMediaDownloadFailure";
    this.cancelled = cancelled;
  }
}

interface Running {
  onProgress(progress: NativeMediaDownloadProgress): void;
  complete(): void;
  fail(failure: NativeMediaDownloadFailure): void;
}

type Event = FromCore["MediaDownloadEvent"];

/** Hands downloads to the native core and tells what becomes of them. One for the whole application. */
export class NativeMediaDownloadBridge {
  readonly #running = new Map<bigint, Running>();
  #requestCounter = 0n;
  /** Stops listening. */
  readonly dispose = signalStream("MediaDownloadEvent").listen((event) => this.#receive(event));

  /** Ends when the film is there; fails with a `NativeMediaDownloadFailure`. */
  startNativeDownload(task: NativeMediaDownloadTask, onProgress: Running["onProgress"]): Promise<void> {
    const taskId = ++this.#requestCounter;
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    this.#running.set(taskId, { onProgress, complete: resolve, fail: reject });
    const payload = JSON.stringify(downloadTaskToJson(task));
    log(`[MediaDownload] Plan enviado: chars=${payload.length}, recursos=${task.resources.length}`);
    send("MediaDownloadCommand", { taskId, command: "start", payload });
    return promise;
  }

  /** By the id of the record. The started download then ends as cancelled. */
  cancelNativeDownload(id: string): void {
    const payload = JSON.stringify({ taskId: id });
    send("MediaDownloadCommand", { taskId: ++this.#requestCounter, command: "cancel", payload });
  }

  #receive(event: Event): void {
    const running = this.#running.get(event.taskId);
    if (!running) return;
    const { status } = event;
    const hasFailed = status === "failed" || status === "cancelled";
    if (hasFailed || status === "completed") this.#running.delete(event.taskId);
    if (hasFailed) {
      running.fail(new NativeMediaDownloadFailure(failureText(event), status === "cancelled"));
      return;
    }
    running.onProgress(progressOf(event));
    if (status === "completed") running.complete();
  }
}

function progressOf({
  status,
  downloadedBytes,
  totalBytes,
  message,
  progressJson,
}: Event): NativeMediaDownloadProgress {
  const counts = objectOrEmpty(parseJsonOrNull(progressJson));
  return {
    status,
    downloadedBytes: Number(downloadedBytes),
    totalBytes: Number(totalBytes),
    message,
    completedResources: integerOr(counts.completedResources, 0),
    totalResources: integerOr(counts.totalResources, 0),
    waitsFor: downloadWaitOf(counts.waitsFor),
  };
}

/** The core speaks one language; its note names the text in both. */
function failureText({ note, message }: Event): string {
  const isNamed = Object.hasOwn(downloadFaults, note);
  if (!isNamed) log(`[MediaDownload] ${message || "A download failed without a reason."}`);
  const [spanish, english] = downloadFaults[isNamed ? (note as DownloadFaultCode) : "failed"];
  return pick(spanish, english);
}
