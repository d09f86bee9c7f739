/*
 * Keeps a queue of torrent downloads and runs a limited number of them at once. The tasks live in
 * a `TaskList`, the downloads under way in `#runs`, and a task's id ties the two together. Public
 * methods change a task's state in the list and then either call `#pump`, which fills free places
 * with queued tasks, or `#stop`, which aborts a run; a run that ends gives up its place and pumps
 * again. Asynchronous methods that use the list await `restoreTorrentTasks` first, so callers need
 * not restore by themselves. The engine moves the data, and its reports about the player also
 * change tasks.
 */
import type { ReadonlySignal } from "@preact/signals";
import { onTorrentDownloadAction } from "../../../platform/index.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { TarvixTorrentDownloadStatus, TarvixTorrentMetadata } from "../../../shared/torrent_status.ts";
import { sanitizeJobName } from "../background_download.ts";
import {
  type DownloadPlace,
  isSparedByClearing,
  movedPath,
  presentPlace,
  stateOfPlace,
  unreachableFolder,
} from "../download_place.ts";
import type { NativeTorrentEngine } from "../native_torrent_engine.ts";
import { magnetIdentity, torrentStorageKey } from "../torrent_sources.ts";
import { createTask } from "./create_task.ts";
import type { DownloadSurroundings } from "./download_surroundings.ts";
import { canFit, TorrentInsufficientStorageException } from "./storage_status.ts";
import { deleteManagedTorrentFolder, resolveSafTorrentFile } from "./task_folders.ts";
import { TaskList } from "./task_list.ts";
import { markFileComplete, runTorrentTask } from "./task_run.ts";
import { fileAt, isActive, selectedBytes, withoutFile } from "./task_values.ts";
import { removeTorrentCopy } from "./torrent_copies.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";
import type { NewTorrentTask, TorrentDownloads, TorrentStorageStatus } from "./torrent_downloads.ts";
import { torrentMediaIds } from "./torrent_media_ids.ts";

/**
 * `stop` asks a download to end; `ended` resolves once it has and its place in `#runs` is free.
 */
interface Run {
  readonly stop: AbortController;
  readonly ended: Promise<void>;
}

const mostAtOnce = 8;
const startDelayMs = 800;
/** How long a run may take to end before its files are deleted all the same. */
const runEndMs = 15_000;

/** Downloads torrents in the background, some at a time, also after a restart. */
export class TorrentDownloadManager implements TorrentDownloads {
  readonly #engine: NativeTorrentEngine;
  readonly #surroundings: DownloadSurroundings;
  readonly #list = new TaskList();
  /**
   * By task id. A stopped run stays here until it has ended, so it still takes up a place and its
   * task can't be started a second time beside it.
   */
  readonly #runs = new Map<string, Run>();
  /** By source, for those that had to be looked up. */
  readonly #identities = new Map<string, string>();
  #restored: Promise<void> | null = null;
  #isPumping = false;
  /**
   * The end of a chain on which `addTorrentTask` puts one addition after another.
   */
  #adding: Promise<unknown> = Promise.resolve();
  #lastId = 0;

  constructor(engine: NativeTorrentEngine, surroundings: DownloadSurroundings) {
    this.#engine = engine;
    this.#surroundings = surroundings;
  }

  get tasks(): ReadonlySignal<readonly TorrentDownloadTask[]> {
    return this.#list.tasks;
  }

  /**
   * The first call begins the restore and later ones share its promise, so the tasks are read and
   * the listeners attached once.
   */
  restoreTorrentTasks(): Promise<void> {
    this.#restored ??= this.#restore();
    return this.#restored;
  }

  async #restore(): Promise<void> {
    // A button pressed while the tasks are still being read waits in `pauseAllTorrentTasks` for
    // this restore to end.
    onTorrentDownloadAction((action) => {
      if (action === "pauseAll" || action === "stopAll") return this.pauseAllTorrentTasks();
    });
    const { torrentDownloads } = await this.#surroundings.loadSettings();
    await this.#list.restore(torrentDownloads.autoResumeOnLaunch);
    // The player has given up the session, so the tasks that stepped back for it may go on.
    this.#engine.sessionOwner.subscribe((owner) => {
      if (owner === null) this.#resumeThoseThatWaited();
    });
    this.#engine.listen({
      onDownloadStatus: (status, fileIndex) => {
        if (status.state === "complete") void this.#noteStreamedFile(status, fileIndex);
      },
    });
    // Not awaited, or each caller of `restoreTorrentTasks` would have to wait for the folders to
    // be looked up. The pump comes after that lookup, so this restore starts no download on an
    // outdated path.
    void Promise.all(this.tasks.peek().map((task) => this.#follow(task))).then(() => this.#pump());
  }

  /** Answers the task as it is after its folder was moved to the present download folder. */
  async #follow(task: TorrentDownloadTask): Promise<TorrentDownloadTask> {
    const from = placeOf(task);
    const to = await presentPlace(from, { presentDirectory: () => this.#presentDirectory(), isNew: isNew(task) });
    // `presentPlace` answers the same object when nothing has moved, so comparing identity is
    // enough.
    if (to === from) return task;
    // Read again, because the task may have changed or been removed during the wait.
    const { downloadPaths } = this.#list.find(task.id) ?? task;
    this.#list.change(task.id, {
      downloadDirectory: to.directory,
      downloadPaths: new Map([...downloadPaths].map(([index, path]) => [index, movedPath(path, from, to)])),
    });
    return this.#list.find(task.id) ?? task;
  }

  async #presentDirectory(): Promise<string> {
    const { downloadDirectory } = await this.#surroundings.loadSettings();
    // `||` and not `??`, so that a setting of blanks also falls back to the public folder.
    return downloadDirectory?.trim() || this.#surroundings.publicDownloadDirectory();
  }

  async addTorrentTask(wanted: NewTorrentTask): Promise<TorrentDownloadTask> {
    await this.restoreTorrentTasks();
    const source = wanted.source.trim();
    if (source === "" || !(wanted.sourceVerified || this.#surroundings.isTorrentUri(source))) {
      throw new SyntaxError("A magnet link or .torrent file is required.");
    }
    const identityKey = await torrentStorageKey(source);
    // Used twice: here, to answer a known torrent before settings, metadata or storage are asked
    // for, and again in `add`, since another call may have listed it during the waits in between.
    const findSame = () => this.#findOpen((task) => task.source === source || task.identityKey === identityKey);
    const same = findSame();
    if (same) return same;
    const settings = await this.#surroundings.loadSettings();
    if (!settings.torrentDownloads.enabled) throw new Error("The torrent download queue is disabled.");
    const { files } = wanted.metadata ?? (await this.resolveMetadata(source));
    const downloadDirectory =
      wanted.downloadDirectory?.trim() || (await this.#surroundings.resolveDownloadDirectory(null));
    const selectedFileIndexes = wanted.selectedFileIndexes ?? new Set<number>();
    const totalBytes = selectedBytes(files, selectedFileIndexes);

    const add = async () => {
      const same = findSame();
      if (same) return same;
      const status = await this.torrentStorageStatus(downloadDirectory);
      if (!canFit(status, totalBytes)) throw new TorrentInsufficientStorageException(totalBytes, status);
      const now = Date.now();
      // Keeps ids unique when two are made in one millisecond or the clock goes back. After 5000,
      // a clock at 4 ms gives max(5001, 4000) = 5001.
      this.#lastId = Math.max(this.#lastId + 1, now * 1000);
      const task = createTask(
        { ...wanted, source, selectedFileIndexes },
        { id: `${this.#lastId}_${identityKey}`, identityKey, downloadDirectory, files, now },
      );
      this.#list.add(task);
      // The caller has the task before this timer starts it, though a pump from elsewhere may come
      // sooner.
      setTimeout(() => this.#pump(), startDelayMs);
      return task;
    };
    // One addition at a time, so that each sees the bytes reserved by the one before. With 5 GiB
    // left, two torrents of 4 GiB added at once can't both pass the check.
    const turn = this.#adding.then(add);
    // The caller still gets the failure through `turn`. Left in the chain, one refused torrent
    // would make each later addition fail.
    this.#adding = turn.catch(() => {});
    return turn;
  }

  async torrentStorageStatus(directory: string | null = null): Promise<TorrentStorageStatus> {
    await this.restoreTorrentTasks();
    const { torrentDownloads } = await this.#surroundings.loadSettings();
    const place = directory?.trim() || (await this.#presentDirectory());
    const freeBytes = await this.#surroundings.freeDiskSpace(place);
    // What the unfinished tasks of this folder still have to fetch, paused and failed ones
    // included: 4 GiB with 1 GiB there reserve 3. Folders are compared by their text, so the same
    // folder under another name isn't counted.
    const reservedBytes = this.tasks
      .peek()
      .filter(
        ({ state, ...task }) => task.downloadDirectory === place && state !== "completed" && state !== "cancelled",
      )
      .reduce((sum, { totalBytes, downloadedBytes }) => sum + Math.max(0, totalBytes - downloadedBytes), 0);
    return { freeBytes, reservedBytes, minFreeSpaceBytes: torrentDownloads.minFreeSpace };
  }

  async resolveMetadata(source: string, signal?: AbortSignal): Promise<TarvixTorrentMetadata> {
    await this.restoreTorrentTasks();
    return this.#engine.resolveTorrentMetadata(source, undefined, signal);
  }

  async findTorrentTaskForSource(source: string): Promise<TorrentDownloadTask | null> {
    await this.restoreTorrentTasks();
    const known = this.#findBySource(source);
    if (known) return known;
    const identity = await torrentStorageKey(source);
    // Kept for `progressForSource`, which can't wait for a lookup and finds this source only once
    // its identity is stored.
    this.#identities.set(source, identity);
    return this.#findOpen(({ identityKey }) => identityKey === identity);
  }

  /** How far the torrent has come; null when it isn't in the queue. */
  progressForSource(source: string): { isComplete: boolean; downloadedBytes: number; totalBytes: number } | null {
    const task = this.#findBySource(source);
    if (!task) return null;
    const { state, downloadedBytes, totalBytes } = task;
    return { isComplete: state === "completed", downloadedBytes, totalBytes };
  }

  #findBySource(source: string): TorrentDownloadTask | null {
    // A magnet link tells its identity at once. For another source it is known only after
    // `findTorrentTaskForSource` looked it up; until then just the exact source matches.
    const identity = magnetIdentity(source) ?? this.#identities.get(source);
    return this.#findOpen((task) => task.source === source || task.identityKey === identity);
  }

  /**
   * Completed tasks count as open here, so a finished torrent isn't added twice, while a cancelled
   * one can be.
   */
  #findOpen(matches: (task: TorrentDownloadTask) => boolean): TorrentDownloadTask | null {
    return this.tasks.peek().find((task) => task.state !== "cancelled" && matches(task)) ?? null;
  }

  async pauseTorrentTask(id: string): Promise<void> {
    await this.restoreTorrentTasks();
    // Set before the stop, so that the task already counts as paused when the end of its run pumps
    // the queue.
    this.#list.change(id, { state: "paused", downloadSpeedBytes: 0, errorMessage: null });
    this.#stop(id);
  }

  async pauseAllTorrentTasks(): Promise<void> {
    await this.restoreTorrentTasks();
    // `filter` makes a list of its own, which the changes during the loop don't touch. Failed and
    // completed tasks keep their state.
    for (const { id } of this.tasks.peek().filter(isActive)) await this.pauseTorrentTask(id);
  }

  /** Also tries again what failed or was cancelled. */
  async resumeTorrentTask(id: string): Promise<void> {
    await this.restoreTorrentTasks();
    const task = this.#list.find(id);
    if (!task || task.state === "completed") return;
    // If the old run is still ending, `#startQueued` passes the task over, and the pump at the end
    // of that run picks it up.
    this.#list.change(id, { state: "queued", downloadSpeedBytes: 0, errorMessage: null });
    this.#pump();
  }

  async cancelTorrentTask(id: string): Promise<void> {
    await this.restoreTorrentTasks();
    this.#list.change(id, { state: "cancelled", downloadSpeedBytes: 0 });
    this.#stop(id);
  }

  async removeTorrentTask(id: string, { deleteFiles }: { deleteFiles: boolean }): Promise<void> {
    await this.restoreTorrentTasks();
    const listed = this.#list.find(id);
    if (!listed) return;
    const task = deleteFiles ? await this.#follow(listed) : listed;
    // Thrown before anything is stopped or removed, so the task stays listed and its files can be
    // deleted once the folder is back.
    if (deleteFiles && (await stateOfPlace(placeOf(task))) === "unreachable") throw unreachableFolder();
    // Fetched before the stop, as the run takes itself out of `#runs` when it ends.
    const run = this.#runs.get(id);
    this.#stop(id);
    this.#list.remove(id);
    // The run has to end before the files are deleted, since one that still writes could create
    // them again. The wait has a limit, so a run that hangs doesn't block the removal.
    await endOf(run);
    await this.#engine.forgetBackgroundTorrentDownload(id);
    if (deleteFiles) await this.#deleteFiles(task);
    // Comes after the task has left the list, or the task itself would count as one that needs the
    // copy.
    await this.#removeUnusedCopy(task.source);
    this.#pump();
  }

  /** A task that was added again after it was cancelled has the same folder, and the player's memory with it. */
  async #deleteFiles(task: TorrentDownloadTask): Promise<void> {
    const { downloadDirectory: directory, storageKey: folderName } = task;
    const others = this.tasks.peek();
    if (!others.some((other) => other.downloadDirectory === directory && other.storageKey === folderName)) {
      const isGranted = this.#surroundings.isSafStoragePath(directory);
      await deleteManagedTorrentFolder({ directory, folderName, isGranted });
    }
    // Ids that another listed task also uses stay. For a torrent added again after a cancellation,
    // only those made from the removed task's own id go.
    const needed = new Set(others.flatMap(torrentMediaIds));
    await this.#surroundings.forgetMediaMemory(torrentMediaIds(task).filter((mediaId) => !needed.has(mediaId)));
  }

  /**
   * Before the downloads in `directory` are cleared: ends when nothing is written any more. The files stay, and tasks
   * whose files would then be nobody's: those with something in another folder, finished ones on an unplugged drive, and
   * those whose own folder is spared.
   */
  async clearTorrentTasks(directory: string): Promise<void> {
    await this.restoreTorrentTasks();
    await this.pauseAllTorrentTasks();
    const { readableStoragePath } = this.#surroundings;
    // One folder can be known by a path and by a granted name, so both sides are compared in their
    // readable form.
    const cleared = await readableStoragePath(directory);
    const kept = new Set<string>();
    for (const task of this.tasks.peek()) {
      const place = placeOf(task);
      // A task that has saved nothing never counts as elsewhere, because no file would be left
      // without its task.
      const isElsewhere = !isNew(task) && (await readableStoragePath(place.directory)) !== cleared;
      const isUnplugged = task.state === "completed" && (await stateOfPlace(place)) === "unreachable";
      if (isElsewhere || isUnplugged || (await isSparedByClearing(place))) kept.add(task.id);
    }
    // Pausing only asks runs to end, so some may still be writing. They are collected now and
    // awaited below, after their tasks have left the list.
    const runs = [...this.#runs.values()];
    for (const id of this.#runs.keys()) this.#stop(id);
    // Taken before the list is cleared, as forgotten tasks can't be asked for their source
    // afterwards. Copies that a kept task names are left alone.
    const sources = this.tasks.peek().map(({ source }) => source);
    this.#list.clear(kept);
    await Promise.all(runs.map(endOf));
    await Promise.all(sources.map((source) => this.#removeUnusedCopy(source)));
  }

  async #removeUnusedCopy(source: string): Promise<void> {
    if (!this.tasks.peek().some((task) => task.source === source)) await removeTorrentCopy(source);
  }

  async releasePlayerFromTorrentTask(sourceOrId: string): Promise<void> {
    await this.restoreTorrentTasks();
    const task = this.#list.find(sourceOrId) ?? (await this.findTorrentTaskForSource(sourceOrId));
    if (task?.state === "waitingForPlayer") {
      this.#list.change(task.id, { state: "queued", downloadSpeedBytes: 0, errorMessage: null });
    }
    // Pumps even when no task was waiting; this also starts one that
    // `validateCompletedTorrentFile` has put back in the queue.
    this.#pump();
  }

  /**
   * Answers where a file is now, or null, and corrects the record on the way: a file found
   * elsewhere gets its new path, and one that is gone is struck off. A completed task is queued
   * again by that, but only the next pump starts it.
   */
  async validateCompletedTorrentFile(id: string, fileIndex: number): Promise<string | null> {
    await this.restoreTorrentTasks();
    const listed = this.#list.find(id);
    const task = listed && (await this.#follow(listed));
    const file = task && fileAt(task, fileIndex);
    const recorded = task?.downloadPaths.get(fileIndex);
    if (!file || !recorded) return null;
    const { downloadDirectory: directory, storageKey: folderName } = task;
    const folder = { directory, folderName, isGranted: this.#surroundings.isSafStoragePath(directory) };
    const wanted = { fileName: file.name, expectedSize: file.length, preferredUri: recorded };
    let found: string | null;
    try {
      found = await resolveSafTorrentFile(folder, wanted);
    } catch (error) {
      // An error doesn't show that the file is gone, so the record stays as it was.
      log(`Unable to validate completed torrent file: ${errorText(error)}`);
      return null;
    }
    if (!found) {
      // It is there again with its drive
      if ((await stateOfPlace(placeOf(task))) !== "unreachable") this.#forgetFile(id, fileIndex);
    } else if (found !== recorded) {
      const { downloadPaths } = this.#list.find(id) ?? task;
      this.#list.change(id, { downloadPaths: new Map(downloadPaths).set(fileIndex, found) });
    }
    return found || null;
  }

  /** It is gone, and is to be downloaded again. */
  #forgetFile(id: string, fileIndex: number): void {
    const task = this.#list.find(id);
    if (!task) return;
    // Only a completed task goes back in the queue. One that is paused stays paused, and just
    // loses the file from its record and its byte count.
    this.#list.change(id, {
      ...withoutFile(task, fileIndex),
      state: task.state === "completed" ? "queued" : task.state,
      errorMessage: null,
      downloadSpeedBytes: 0,
    });
  }

  /** Answers the bytes that stay. */
  async pruneTorrentCacheToLimit(limit: number): Promise<number> {
    return this.#engine.pruneTorrentCacheToLimit(limit, await this.#openJobs());
  }

  /** Answers the bytes that were freed. */
  async clearTorrentCache(): Promise<number> {
    return this.#engine.clearTorrentCache(await this.#openJobs());
  }

  /** Those that go on later need what they have. */
  async #openJobs(): Promise<string[]> {
    await this.restoreTorrentTasks();
    // Paused and failed tasks are open too, so emptying the cache spares what they have fetched.
    const open = this.tasks.peek().filter(({ state }) => state !== "completed" && state !== "cancelled");
    return open.map(({ id }) => sanitizeJobName(id));
  }

  torrentCacheSize(): Promise<number> {
    return this.#engine.torrentCacheSize();
  }

  showTorrentDownloads(): void {
    this.#surroundings.showTorrentDownloads();
  }

  #pump(): void {
    this.#startQueued().catch((error) => log(`Unable to start torrent downloads: ${errorText(error)}`));
  }

  async #startQueued(): Promise<void> {
    // A call during a pass can be dropped. The pass reads the list only after its one wait and
    // then goes through without a break, so it sees the change that prompted the call.
    if (this.#isPumping) return;
    this.#isPumping = true;
    try {
      const { torrentDownloads: settings } = await this.#surroundings.loadSettings();
      // A disabled queue starts nothing new, but runs already under way aren't stopped here.
      if (!settings.enabled) return;
      // Keeps the limit between 1 and 8: a setting of 0 gives 1, and 20 gives 8.
      const limit = Math.min(mostAtOnce, Math.max(1, settings.maxConcurrentDownloads));
      while (this.#runs.size < limit) {
        // The first in the order of the list. A task that was resumed while its old run is still
        // ending is skipped.
        const next = this.tasks.peek().find(({ id, state }) => state === "queued" && !this.#runs.has(id));
        if (!next) break;
        const { id } = next;
        const stop = new AbortController();
        const tools = { list: this.#list, engine: this.#engine, settings, signal: stop.signal };
        // The stop may come while the task's folder is still being looked up; then the download
        // isn't begun at all.
        const run = this.#follow(next).then(() => (stop.signal.aborted ? undefined : runTorrentTask(id, tools)));
        const ended = run.then(() => {
          this.#runs.delete(id);
          this.#pump();
        });
        // Entered before the loop goes round again, as the next turn counts this run towards the
        // limit and must not pick its task again.
        this.#runs.set(id, { stop, ended });
      }
    } finally {
      this.#isPumping = false;
    }
  }

  /**
   * Tells both the run and the engine's job. The entry in `#runs` is left for the end of the run
   * to remove.
   */
  #stop(id: string): void {
    const run = this.#runs.get(id);
    if (!run) return;
    run.stop.abort();
    this.#engine.stopBackgroundTorrentDownload(id);
  }

  #resumeThoseThatWaited(): void {
    for (const { id, state } of this.tasks.peek()) {
      if (state === "waitingForPlayer") this.#list.change(id, { state: "queued", errorMessage: null }, "soon");
    }
    this.#pump();
  }

  /** The player made a whole copy of a file that a task wants. */
  async #noteStreamedFile({ sourceUrl, path }: TarvixTorrentDownloadStatus, reportedIndex: number): Promise<void> {
    const task = sourceUrl === "" ? null : await this.findTorrentTaskForSource(sourceUrl);
    if (!task) return;
    // A negative index names no file, so the one that the task is working on is taken. Without
    // that either, the report is dropped.
    const index = reportedIndex < 0 ? task.currentFileIndex : reportedIndex;
    if (index === null || !fileAt(task, index)) return;
    markFileComplete(this.#list, task.id, index, path ?? "");
    const { state, completedFileIndexes, files } = this.#list.find(task.id)!;
    log(
      state === "completed"
        ? `Torrent task completed from native file event: ${task.id}.`
        : `Torrent file completion reconciled: task=${task.id}, file=${index} (${completedFileIndexes.size}/${files.length})`,
    );
  }
}

/** Whether nothing of it was saved yet. */
function isNew({ downloadedBytes, completedFileIndexes }: TorrentDownloadTask): boolean {
  return downloadedBytes === 0 && completedFileIndexes.size === 0;
}

function placeOf({ downloadDirectory: directory, storageKey: folderName }: TorrentDownloadTask): DownloadPlace {
  return { directory, folderName };
}

/**
 * Waits for the end of a run or for `runEndMs`, whichever comes first, and returns at once when
 * there is no run.
 */
async function endOf(run: Run | undefined): Promise<void> {
  if (!run) return;
  const timeout = Promise.withResolvers<void>();
  const timer = setTimeout(timeout.resolve, runEndMs);
  await Promise.race([run.ended, timeout.promise]);
  // Otherwise the timer would stay pending for the rest of its time after a quick end.
  clearTimeout(timer);
}
