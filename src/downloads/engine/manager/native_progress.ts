/*
 * Thins out the reports of one transfer and turns the rest into partial changes of its record.
 * Until a report says "sized", a change carries just the state and texts; that report sets the
 * first sample, from which later ones get their speed. One instance has to serve one run from
 * start to end, because the sample and the time of the last change live in it.
 */
import { pick } from "../../../ui_kit/index.ts";
import type { NativeMediaDownloadProgress } from "../native_download_bridge.ts";
import type { MediaDownloadRecord, MediaDownloadTaskState } from "../records/media_download_record.ts";
import type { RecordChange } from "./download_list.ts";

const shortestPauseMs = 250;
/**
 * Just these are held back by the pause; others, such as "sized" or "retrying", pass at once.
 */
const frequent = new Set(["sizing", "progress", "muxing"]);

/** Turns what the native core reports about one transfer into changes of its record. */
export class NativeProgress {
  /**
   * Lets the first report through, whatever the clock says.
   */
  #appliedAt = Number.NEGATIVE_INFINITY;
  /** Null until the core has looked what there is: its figures say nothing before, and the record's still hold. */
  #sample: { readonly bytes: number; readonly at: number } | null = null;

  /** Null for a report that comes too soon after the last one. */
  changeFor(report: NativeMediaDownloadProgress, record: MediaDownloadRecord): RecordChange | null {
    const now = performance.now();
    if (frequent.has(report.status) && now - this.#appliedAt < shortestPauseMs) return null;
    // Reports outside the frequent ones count here too, so a "progress" right after "sized" is
    // dropped.
    this.#appliedAt = now;
    const { downloadedBytes, totalBytes, completedResources, totalResources, waitsFor } = report;
    const state = stateFor(report.status);
    const status = statusText(report) ?? record.status;
    if (!this.#sample && report.status !== "sized") {
      return { state, status, waitsFor, processingProgress: null, speedBytes: 0 };
    }
    const speedBytes = this.#speed(downloadedBytes, now) ?? record.speedBytes;
    // While merging, the report's bytes measure the merge: 50 of 200 becomes a processingProgress
    // of 0.25, and the record's downloaded and total bytes stay untouched.
    const isMerging = report.status === "muxing" || report.status === "mux_waiting";
    return {
      state,
      status,
      waitsFor,
      ...(isMerging ? {} : { downloadedBytes }),
      ...(!isMerging && totalBytes >= 1 ? { totalBytes } : {}),
      ...(totalResources >= 1 ? { completedResources, totalResources } : {}),
      processingProgress: isMerging && totalBytes >= 1 ? Math.min(1, downloadedBytes / totalBytes) : null,
      speedBytes: isMerging || waitsFor ? 0 : speedBytes,
    };
  }

  #speed(bytes: number, now: number): number | null {
    const before = this.#sample;
    this.#sample = { bytes, at: now };
    // No speed without an earlier sample, nor without elapsed time, which would mean dividing by
    // zero.
    if (!before || now <= before.at) return null;
    // From 9000 to 9500 bytes in 1000 ms gives 500 per second. A count that falls, as after a
    // retry, gives 0.
    return Math.max(0, Math.round(((bytes - before.bytes) * 1000) / (now - before.at)));
  }
}

/**
 * A status not named here, "retrying" among them, counts as downloading.
 */
function stateFor(status: string): MediaDownloadTaskState {
  if (/^(muxing|mux_waiting|recovering|verifying)$/.test(status)) return "muxing";
  return status === "started" || status === "sizing" ? "analyzing" : "downloading";
}

/** Null: what stands there stays. */
function statusText({ status, message }: NativeMediaDownloadProgress): string | null {
  const usual = usualText(status);
  // It has no usual text, so without this line its message would be lost.
  if (status === "retrying") return message || null;
  return usual === null ? null : message || usual;
}

function usualText(status: string): string | null {
  switch (status) {
    case "muxing":
    case "mux_waiting":
      return pick("Combinando video y audio sin recodificar...", "Combining video and audio without re-encoding...");
    case "recovering":
      return pick("Reparando la descarga anterior...", "Repairing the previous download...");
    case "verifying":
      return pick("Verificando el archivo descargado...", "Verifying the downloaded file...");
    case "started":
    case "sizing":
      return pick("Calculando el tamaño real...", "Calculating the actual size...");
    case "sized":
    case "progress":
      return pick("Descargando recursos...", "Downloading resources...");
    default:
      return null;
  }
}
