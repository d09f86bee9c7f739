/*
 * Keeps the list of web downloads and decides when each one runs. A record enters as queued, a
 * short timer calls #pump, and #pump starts queued records until the limit is reached; when a run
 * ends, its place is freed and the timer is set again. Pausing and removing stop a run through
 * #running, while resuming just queues the record again. Adding a download and forgetting removed
 * films both wait for restoreDownloads first.
 */
import type { ReadonlySignal } from "@preact/signals";
import { onWebDownloadAction } from "../../../platform/index.ts";
import { resolveDownloadDirectory } from "../../../player_kit/settings/download_directory.ts";
import { globalSettings } from "../../../player_kit/settings/global_settings.ts";
import type { WebDownloadStorage } from "../../../player_kit/settings/storage/storage_owners.ts";
import { log } from "../../../shared/log.ts";
import { randomUuid } from "../../../shared/random_uuid.ts";
import { stateOfPlace, unreachableFolder } from "../../../torrents/engine/download_place.ts";
import type { MediaAnalysis } from "../analysis/media_analysis.ts";
import type { MediaTrackSelection } from "../analysis/media_selection.ts";
import { keptText } from "../kept_texts.ts";
import { NativeMediaDownloadBridge } from "../native_download_bridge.ts";
import { filmFileName } from "../plan/file_names.ts";
import { MediaDownloadPlanner } from "../plan/media_download_planner.ts";
import { MediaAlreadyDownloadedNotice } from "../records/already_downloaded_notice.ts";
import { findDuplicate } from "../records/find_duplicate.ts";
import { isActiveDownload, type MediaDownloadRecord } from "../records/media_download_record.ts";
import type { MediaDownloads } from "../records/media_downloads.ts";
import { followMovedFolder, isFilmThere, placeOf } from "../records/saved_place.ts";
import { DownloadList } from "./download_list.ts";
import { DownloadRun } from "./download_run.ts";
import { deleteSavedFolder, forgetPlayback } from "./saved_folders.ts";
import { deleteWorkFolders, sweepWorkFolders } from "./work_folders.ts";

const queueDelayMs = 800;
const mostAtOnce = 8;

interface Running {
  readonly run: DownloadRun;
  readonly ended: Promise<void>;
}

/** The downloads from the web: their list, and the few of them that run at a time. */
export class MediaDownloadManager implements MediaDownloads, WebDownloadStorage {
  readonly #list = new DownloadList();
  readonly #planner = new MediaDownloadPlanner();
  readonly #native = new NativeMediaDownloadBridge();
  /**
   * Keyed by record id. An entry stays until its run has ended, not just until it was told to
   * stop, so a stopping run still takes one of the places that #pump counts.
   */
  readonly #running = new Map<string, Running>();
  #queueTimer: ReturnType<typeof setTimeout> | null = null;
  #restored: Promise<void> | null = null;

  readonly records: ReadonlySignal<readonly MediaDownloadRecord[]> = this.#list.records;

  recordsNewestFirst(): readonly MediaDownloadRecord[] {
    return this.records.value.toSorted((a, b) => b.createdAt - a.createdAt);
  }

  /** Reads the stored list once; everybody waits for the same. */
  restoreDownloads(): Promise<void> {
    this.#restored ??= this.#restore();
    return this.#restored;
  }

  async #restore(): Promise<void> {
    // Both actions pause here. The handler hands back the promise of pauseAll, which settles after
    // the stopped runs have ended.
    onWebDownloadAction((action) => {
      if (action === "pauseAll" || action === "stopAll") return this.pauseAll();
    });
    // The settings come before the list because #pump takes its limit from them, and a queued
    // record in the restored list leads to #pump.
    await globalSettings.load();
    const isComplete = await this.#list.restore();
    // Nobody knows which folders belong to a record that can't be read
    if (isComplete) void sweepWorkFolders((id) => this.#needsWorkFolder(id));
    if (this.records.peek().some(({ state }) => state === "queued")) this.#scheduleQueue();
    for (const record of this.records.peek()) if (record.state === "completed") void this.#follow(record);
  }

  /** Answers the record as it is after its folder was moved. */
  async #follow(record: MediaDownloadRecord): Promise<MediaDownloadRecord> {
    // The same object back means that nothing moved, and the list is left alone.
    const moved = await followMovedFolder(record);
    if (moved === record) return record;
    const { downloadDirectory, outputUri, subtitleUris } = moved;
    return this.#list.replaceRecord(record.id, { downloadDirectory, outputUri, subtitleUris }, true) ?? moved;
  }

  async addDownload(
    analysis: MediaAnalysis,
    selection: MediaTrackSelection,
    skipSsl: boolean,
  ): Promise<MediaDownloadRecord> {
    await this.restoreDownloads();
    const lost = new Set<string>();
    // Searches the list afresh at each call, since it may change during an await, and passes over
    // the records whose film turned out to be missing.
    const findExisting = () => {
      const others = this.records.peek().filter(({ id }) => !lost.has(id));
      return findDuplicate(others, analysis, selection);
    };
    // A completed duplicate counts only while its film is there. Otherwise its id goes into lost
    // and the search goes on without it. With two completed copies, the first of them deleted,
    // round one rules out the first and round two stops at the film that exists.
    for (let found = findExisting(); found?.state === "completed"; found = findExisting()) {
      if (await isFilmThere(found)) break;
      lost.add(found.id);
    }
    const refuseDuplicate = () => {
      const existing = findExisting();
      if (!existing) return;
      this.#renewAddresses(existing, analysis);
      throw new MediaAlreadyDownloadedNotice(existing);
    };
    refuseDuplicate();
    const downloadDirectory = await resolveDownloadDirectory();
    // Resolving the folder takes time, in which another call for the same film may have added its
    // record. The first check alone would let both through.
    refuseDuplicate();
    const id = randomUuid();
    // Eight characters of the id keep two folders apart when their titles are equal. A total of 0
    // stands for a length that isn't known yet.
    const record: MediaDownloadRecord = {
      id,
      analysis,
      selection,
      downloadDirectory,
      folderName: `media_${filmFileName(analysis.title)}_${id.slice(0, 8)}`,
      createdAt: Date.now(),
      skipSsl,
      state: "queued",
      status: "",
      waitsFor: null,
      downloadedBytes: 0,
      totalBytes: analysis.contentLength ?? 0,
      speedBytes: 0,
      completedResources: 0,
      totalResources: 0,
      processingProgress: null,
      outputUri: null,
      outputFileName: null,
      subtitleUris: [],
      error: null,
    };
    await this.#list.add(record);
    this.#scheduleQueue();
    return record;
  }

  /** Passes in addresses run out: without new ones, a download that stands still could never go on. */
  #renewAddresses({ id, state, analysis: { title, kind } }: MediaDownloadRecord, analysis: MediaAnalysis): void {
    // A run that was told to stop may still be at work, hence the look into #running besides the
    // state. The kind has to match, and the stored title is kept because the name of the output
    // file can be made from it.
    const standsStill = (state === "paused" || state === "failed") && !this.#running.has(id);
    if (standsStill && analysis.kind === kind) this.#list.replaceRecord(id, { analysis: { ...analysis, title } }, true);
  }

  /** Ends when it is paused. */
  async pauseDownload(id: string): Promise<void> {
    const record = this.#list.find(id);
    if (!record || !isActiveDownload(record)) return;
    // With a run, this stops it, waits for its end and writes nothing to the record itself.
    // Without one, the record is still waiting in the queue, and setting it to paused makes #pump
    // pass over it.
    const running = this.#running.get(id);
    if (running) {
      running.run.stop();
      await running.ended;
    } else this.#list.replaceRecord(id, { state: "paused", status: keptText("paused"), speedBytes: 0 }, true);
  }

  async pauseAll(): Promise<void> {
    await Promise.all(this.records.peek().map(({ id }) => this.pauseDownload(id)));
  }

  async resumeDownload(id: string): Promise<void> {
    const record = this.#list.find(id);
    if (record?.state !== "paused" && record?.state !== "failed") return;
    // The last run of this record may still be ending. #pump then skips the record while it stands
    // in #running, and the end of that run schedules the queue again.
    this.#list.replaceRecord(id, { state: "queued", status: keptText("queued"), speedBytes: 0, error: null }, true);
    this.#scheduleQueue();
  }

  async resumeAll(): Promise<void> {
    await Promise.all(this.records.peek().map(({ id }) => this.resumeDownload(id)));
  }

  async removeDownload(id: string, { deleteFiles }: { deleteFiles: boolean }): Promise<void> {
    const listed = this.#list.find(id);
    if (!listed) return;
    const record = deleteFiles ? await this.#follow(listed) : listed;
    // Checked before anything is stopped or removed: if the folder can't be reached, the call
    // fails and the download stays in the list as it was.
    if (deleteFiles && (await stateOfPlace(placeOf(record))) === "unreachable") throw unreachableFolder();
    const running = this.#running.get(id);
    // The stop isn't waited for, so the record leaves the list without that delay. The run may go
    // on for a moment, so its work folders are deleted only after ended.
    running?.run.stop();
    await this.#list.remove([id]);
    const deleteSaved = async () => {
      if (deleteFiles) await deleteSavedFolder(record);
    };
    await deleteSaved();
    if (deleteFiles) await forgetPlayback(record);
    // It may just have been saving its film
    if (running) void running.ended.then(() => deleteWorkFolders(id)).then(deleteSaved);
    else await deleteWorkFolders(id);
  }

  foldersInUse(): readonly string[] {
    return this.records
      .peek()
      .filter(isActiveDownload)
      .map(({ folderName }) => folderName);
  }

  async forgetRemovedDownloads(): Promise<void> {
    await this.restoreDownloads();
    const finished = this.records.peek().filter(({ state }) => state === "completed");
    // Promise.all keeps the order, so states[i] belongs to finished[i]. A film whose place is
    // merely unreachable keeps its record, since the place may come back.
    const states = await Promise.all(finished.map(async (record) => stateOfPlace(placeOf(await this.#follow(record)))));
    const gone = finished.filter((_, index) => states[index] === "gone").map(({ id }) => id);
    if (gone.length > 0) await this.#list.remove(gone);
  }

  dispose(): void {
    if (this.#queueTimer) clearTimeout(this.#queueTimer);
    this.#list.dispose();
    this.#native.dispose();
  }

  #needsWorkFolder(id: string): boolean {
    // Paused and failed downloads keep their work folder too, because they can be resumed. An id
    // without a record needs none.
    const record = this.#list.find(id);
    return record !== null && record.state !== "completed" && record.state !== "cancelled";
  }

  #scheduleQueue(): void {
    // Calls within the delay share one timer, so a burst such as resumeAll leads to a single
    // #pump. The field is cleared before #pump runs, which lets later calls set a new timer.
    this.#queueTimer ??= setTimeout(() => {
      this.#queueTimer = null;
      this.#pump();
    }, queueDelayMs);
  }

  #pump(): void {
    const { maxConcurrentDownloads } = globalSettings.configuration.peek().torrentDownloads;
    // Held between 1 and 8: a setting of 0 gives 1, 3 stays 3, and 20 gives 8.
    const limit = Math.min(mostAtOnce, Math.max(1, maxConcurrentDownloads));
    while (this.#running.size < limit) {
      // A record just started may still read queued. Without the look into #running it would be
      // found again, the map would not grow, and the loop would not end.
      const next = this.records.peek().find(({ id, state }) => state === "queued" && !this.#running.has(id));
      if (!next) return;
      this.#start(next);
      log(`[MediaDownload] Tarea reservada: activos=${this.#running.size}/${limit}`);
    }
  }

  #start(record: MediaDownloadRecord): void {
    const { id } = record;
    const run = new DownloadRun(id, { list: this.#list, planner: this.#planner, native: this.#native });
    // The folder is followed first. The run gets the id and the list, not this record, which may
    // be out of date once #follow has replaced it.
    const done = this.#follow(record).then(() => run.run());
    // The entry is gone before ended resolves, so whoever waits for it, like pauseDownload, finds
    // the place free.
    const ended = done.then(() => {
      this.#running.delete(id);
      this.#scheduleQueue();
    });
    this.#running.set(id, { run, ended });
  }
}
