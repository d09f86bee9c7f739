/*
 * Carries one download through planning, transfer, saving and cleaning up, and writes each step
 * into the shared DownloadList under its id. run repeats the attempt while only the connection was
 * lost; other errors end in a paused or failed record. A stop goes two ways, through one abort
 * signal and through the native downloader's own cancel. Plan and parts stay in the work folder
 * between attempts, so that a later run can go on with them, and the folder is deleted only once
 * the completed record is stored.
 */
import { platform } from "../../../platform/index.ts";
import type { NativeMediaDownloadTask } from "../../../shared/downloads/download_task.ts";
import { errorText, log } from "../../../shared/log.ts";
import { pick, reasonText } from "../../../ui_kit/index.ts";
import { keptText } from "../kept_texts.ts";
import { type NativeDownloader, NativeMediaDownloadFailure } from "../native_download_bridge.ts";
import { correctedHlsExpectedBytes, type MediaDownloadPlanner } from "../plan/media_download_planner.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import type { DownloadList, RecordChange } from "./download_list.ts";
import { NativeProgress } from "./native_progress.ts";
import { rebuildPlanFromArtifacts } from "./rebuilt_plan.ts";
import { isOutputSaved, saveDownloadOutput } from "./save_output.ts";
import { forgetStoredPlan, loadCachedPlan, storePlan } from "./stored_plan.ts";
import { deleteWorkFolders, resolveWorkFolder } from "./work_folders.ts";

/** Beyond this many times its estimate a stored size can't be right. */
const mostOverEstimate = 16;

interface RunServices {
  readonly list: DownloadList;
  readonly planner: Pick<MediaDownloadPlanner, "buildDownloadPlan">;
  readonly native: NativeDownloader;
}

/**
 * When existed is false, no stored plan is looked for and a new plan isn't marked for reuse.
 */
interface WorkFolder {
  readonly path: string;
  readonly existed: boolean;
}

interface FoundPlan {
  readonly plan: NativeMediaDownloadTask;
  /** Every part was there already, by an earlier plan that still holds. */
  readonly isComplete: boolean;
}

/** One attempt at a download: from its record to the saved film, or to the reason why not. */
export class DownloadRun {
  readonly #id: string;
  readonly #services: RunServices;
  /** The user wants it paused, or removed. */
  readonly #stopped = new AbortController();

  constructor(id: string, services: RunServices) {
    this.#id = id;
    this.#services = services;
  }

  stop(): void {
    if (this.#stopped.signal.aborted) return;
    // Aborting comes before the native cancel, so that an error which the cancel causes finds the
    // signal set and is recorded as a pause. The cancel is needed as well, because
    // startNativeDownload isn't given the signal.
    this.#stopped.abort();
    this.#services.native.cancelNativeDownload(this.#id);
  }

  /** Never fails. */
  async run(): Promise<void> {
    try {
      // Each turn is a whole attempt from the work folder on, so it can take up the plan that was
      // stored before the line went.
      while (!(await this.#isDone())) log(`[MediaDownload][${this.#id}] The line is back`);
    } catch (error) {
      log(`[MediaDownload][${this.#id}] ${errorText(error)}`);
      // The second case also covers pausedFailure, which is thrown when the record was removed.
      // replaceRecord then finds nothing to change, so the entry doesn't come back.
      const isPaused = this.#stopped.signal.aborted || (error instanceof NativeMediaDownloadFailure && error.cancelled);
      const end: RecordChange = isPaused
        ? { state: "paused", status: keptText("paused"), error: null }
        : { state: "failed", status: keptText("failed"), error: reasonText(error) };
      this.#services.list.replaceRecord(this.#id, { ...end, ...atRest }, true);
    }
  }

  /** False when only the line was gone: then it is back. */
  async #isDone(): Promise<boolean> {
    try {
      await this.#download();
      return true;
    } catch (error) {
      const { signal } = this.#stopped;
      const source = this.#services.list.find(this.#id)?.analysis.source;
      // The order matters: after a stop, or without a record, nobody asks about the line and the
      // error goes straight to run.
      if (signal.aborted || !source || !(await platform().line.isGone(source))) throw error;
      this.#change({ waitsFor: "connection", speedBytes: 0 });
      // If a stop ends this wait, the run still ends as paused: an error from here finds the
      // signal aborted, and otherwise the next attempt throws at #orStopped.
      await platform().line.back(signal);
      return false;
    }
  }

  async #download(): Promise<void> {
    const folder = await resolveWorkFolder(this.#id);
    const record = this.#change({
      state: "analyzing",
      status: folder.existed
        ? pick("Verificando la descarga anterior...", "Verifying the previous download...")
        : preparingText(),
      waitsFor: null,
      speedBytes: 0,
      error: null,
    });
    const { plan, isComplete } = await this.#orStopped(this.#findPlan(record, folder));
    // A film that an earlier run had saved before it was cut off isn't fetched again. #save runs
    // all the same, as it brings the record to completed.
    if (!(await isOutputSaved(record, plan))) await this.#transfer(plan, folder, isComplete);
    await this.#save(plan);
    await deleteWorkFolders(this.#id);
  }

  async #findPlan(record: MediaDownloadRecord, folder: WorkFolder): Promise<FoundPlan> {
    const { totalBytes, downloadedBytes } = record;
    // The first condition keeps a fresh record out: with 0 of 0 bytes the second alone would call
    // it complete.
    const isComplete = totalBytes >= 1 && downloadedBytes >= totalBytes;
    // A stored plan comes first. One is rebuilt from the files only if the record says that all
    // bytes are there; otherwise the planner makes a new one.
    const kept =
      (folder.existed ? await loadCachedPlan(this.#id, folder.path) : null) ??
      (folder.existed && isComplete ? await rebuildPlanFromArtifacts(record, folder.path) : null);
    const found = kept ?? (await this.#buildPlan(record, folder));
    // #orStopped only stops waiting, while this method runs on. Without the check a plan that
    // arrives late would still be stored after the pause.
    this.#throwIfStopped();
    const plan = { ...found, expectedBytes: correctedHlsExpectedBytes(found, record.analysis, record.selection) };
    if (plan.expectedBytes !== found.expectedBytes) {
      log(
        `[MediaDownload][${this.#id}] Corrigiendo estimación HLS persistida: ${found.expectedBytes} -> ${plan.expectedBytes} bytes.`,
      );
    }
    if (!kept || plan.expectedBytes !== found.expectedBytes) await storePlan(plan, folder.path);
    if (!kept) return { plan, isComplete: false };
    const { expectedBytes, expectedBytesExact, previousTotalBytes } = plan;
    // With an estimate of 1,000,000 bytes the limit is 16,000,000: a stored total of 20,000,000
    // gives way to the estimate, one of 10,000,000 stays. An exact size or an estimate of 0 judges
    // nothing.
    const isOverEstimate = !expectedBytesExact && expectedBytes > 0 && expectedBytes * mostOverEstimate < totalBytes;
    const reused = {
      ...plan,
      reuseExistingArtifacts: true,
      previousTotalBytes: (isOverEstimate ? expectedBytes : totalBytes) || previousTotalBytes || expectedBytes,
      previousDownloadedBytes: downloadedBytes,
    };
    return { plan: reused, isComplete };
  }

  async #buildPlan(
    { analysis, selection, skipSsl, totalBytes, downloadedBytes }: MediaDownloadRecord,
    folder: WorkFolder,
  ): Promise<NativeMediaDownloadTask> {
    this.#throwIfStopped();
    if (folder.existed) {
      this.#change({ status: pick("Actualizando manifiesto y pistas...", "Updating manifest and tracks...") });
    }
    const request = { taskId: this.#id, analysis, selection, workFolder: folder.path, skipSsl };
    const plan = await this.#services.planner.buildDownloadPlan(request);
    const parts = plan.resources.map(
      ({ role, sources, hlsManifest }) => `${role}{sources=${sources.length}, hls=${hlsManifest?.length ?? 0}}`,
    );
    log(`[MediaDownload] Plan listo: ${parts.join(", ")}`);
    if (!folder.existed) return plan;
    // The folder was there but no plan could be kept. A total is passed on only if the record has
    // one or the plan's is exact; a mere estimate becomes 0, for unknown.
    return {
      ...plan,
      reuseExistingArtifacts: true,
      previousTotalBytes: totalBytes || (plan.expectedBytesExact ? plan.expectedBytes : 0),
      previousDownloadedBytes: downloadedBytes,
    };
  }

  async #transfer(plan: NativeMediaDownloadTask, folder: WorkFolder, isComplete: boolean): Promise<void> {
    const total = plan.reuseExistingArtifacts ? plan.previousTotalBytes : plan.expectedBytes;
    // An unknown total of 0 must not cap the bytes shown: 500,000 against Infinity stays 500,000,
    // while against 0 it would drop to 0.
    this.#change(
      {
        state: "downloading",
        status: startText({ isComplete, existed: folder.existed, isSizeKnown: plan.expectedBytes >= 1 }),
        downloadedBytes: plan.reuseExistingArtifacts ? Math.min(plan.previousDownloadedBytes, total || Infinity) : 0,
        totalBytes: total,
      },
      true,
    );
    const progress = new NativeProgress();
    // A stop that came before this point cancelled a native download that hadn't begun, so without
    // this check it would start after all.
    this.#throwIfStopped();
    try {
      await this.#services.native.startNativeDownload(plan, (report) => {
        // Looked up anew for each report, so one that arrives after the removal finds no record
        // and is dropped.
        const record = this.#services.list.find(this.#id);
        const change = record && progress.changeFor(report, record);
        if (change) this.#services.list.showProgress(this.#id, change);
      });
    } catch (error) {
      // Addresses run out, and a plan may have been changed: the next attempt asks the server anew
      if (error instanceof NativeMediaDownloadFailure && !error.cancelled) await forgetStoredPlan(folder.path);
      throw error;
    }
  }

  async #save(plan: NativeMediaDownloadTask): Promise<void> {
    const saving = (status: string) => this.#change({ state: "muxing", status, speedBytes: 0 });
    const record = saving(pick("Archivo verificado. Guardando el video...", "File verified. Saving the video..."));
    const saved = await saveDownloadOutput(record, plan, {
      willSave: (uri) => {
        this.#change({ outputUri: uri });
        // #change doesn't hand out the promise of its saving, so the list is committed once more
        // for something to wait on: the output's address is stored before saving goes on.
        return this.#services.list.commitChange(true);
      },
      onSubtitle(number, count) {
        saving(
          pick(
            `Video guardado. Guardando subtítulos ${number}/${count}...`,
            `Video saved. Saving subtitles ${number}/${count}...`,
          ),
        );
      },
    });
    const { totalBytes, downloadedBytes } = record;
    // A known total is shown as fully reached; without one the counted bytes stay.
    this.#change({
      state: "completed",
      status: keptText("completed"),
      downloadedBytes: totalBytes || downloadedBytes,
      // Nobody needs it any more, and it may be long
      analysis: { ...record.analysis, manifest: null },
      ...saved,
      error: null,
      ...atRest,
    });
    // Awaited because #download deletes the work folders next: by then the completed record should
    // be stored.
    await this.#services.list.commitChange(true);
  }

  /** A record that was removed meanwhile ends the run. */
  #change(change: RecordChange, saveNow = false): MediaDownloadRecord {
    const record = this.#services.list.replaceRecord(this.#id, change, saveNow);
    if (!record) throw pausedFailure();
    return record;
  }

  #throwIfStopped(): void {
    if (this.#stopped.signal.aborted) throw pausedFailure();
  }

  /** Nobody waits for a slow server once the download is paused. */
  #orStopped<T>(work: Promise<T>): Promise<T> {
    const { signal } = this.#stopped;
    return new Promise((resolve, reject) => {
      const stop = () => reject(pausedFailure());
      // A signal that was aborted earlier sends no further event, so a listener alone would miss
      // it.
      if (signal.aborted) stop();
      else signal.addEventListener("abort", stop, { once: true });
      // Once the stop has settled the promise, a late result or error of the work has no effect,
      // and the error doesn't count as unhandled.
      work.then(resolve, reject);
    });
  }
}

const atRest = { waitsFor: null, speedBytes: 0, processingProgress: null };

/**
 * The true marks it as cancelled, which makes run write "paused" with no error; the text only
 * reaches the log.
 */
function pausedFailure(): NativeMediaDownloadFailure {
  return new NativeMediaDownloadFailure("Descarga pausada.", true);
}

function preparingText(): string {
  return pick("Preparando las pistas seleccionadas...", "Preparing the selected tracks...");
}

function startText({ isComplete = false, existed = false, isSizeKnown = false }): string {
  if (isComplete)
    return pick("Archivos completos. Preparando la combinación...", "Files complete. Preparing the merge...");
  if (existed) return pick("Verificando archivos descargados...", "Verifying downloaded files...");
  return isSizeKnown
    ? pick("Iniciando descarga con tamaño estimado...", "Starting download with an estimated size...")
    : pick(
        "Iniciando descarga; el total se calculará durante la transferencia...",
        "Starting download; the total will be calculated during transfer...",
      );
}
