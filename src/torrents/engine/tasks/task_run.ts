/*
 * Carries one download task from its present state to completed or failed. It finds the files if
 * none are known, settles empty ones itself, hands the rest to the native engine and writes the
 * engine's reports into the task list. The list replaces a task on each change, so the code looks
 * the task up again after every wait or change instead of keeping an old copy.
 */
import { errorText, log } from "../../../shared/log.ts";
import { noTorrentPeers, type TarvixTorrentDownloadStatus } from "../../../shared/torrent_status.ts";
import type { NativeTorrentEngine } from "../native_torrent_engine.ts";
import type { TorrentDownloadSettings } from "./download_surroundings.ts";
import { RunSpeeds } from "./run_speeds.ts";
import type { TaskList } from "./task_list.ts";
import {
  allSelectedFilesCompleted,
  fileAt,
  selectedBytes,
  selectedDownloadedBytes,
  selectedFiles,
} from "./task_values.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

/** As the native side reports them. */
const workStates = ["downloading", "waitingForPlayer", "waitingForConnection"] as const;
/**
 * Compared with the error's text to tell a deliberate stop from a failure, so it must match the
 * wording of that error.
 */
const stoppedError = "Background torrent download stopped";

interface TaskRunTools {
  readonly list: TaskList;
  readonly engine: NativeTorrentEngine;
  readonly settings: TorrentDownloadSettings;
  /** Ends the run, also before the native side knows of it. */
  readonly signal: AbortSignal;
}

/** Downloads what a task still lacks. Never fails: the task says what went wrong. */
export async function runTorrentTask(id: string, tools: TaskRunTools): Promise<void> {
  const { list } = tools;
  try {
    await run(id, tools);
  } catch (error) {
    // The task may have been paused, cancelled or removed while the run was going on; an error
    // must not turn it into a failed one then.
    const task = list.find(id);
    const isWanted = task && task.state !== "paused" && task.state !== "cancelled";
    if (!isWanted || tools.signal.aborted || errorText(error).includes(stoppedError)) return;
    log(`The torrent download ${id} failed: ${errorText(error)}`);
    list.change(id, { state: "failed", errorMessage: errorText(error), downloadSpeedBytes: 0 });
  }
}

async function run(id: string, tools: TaskRunTools): Promise<void> {
  const { list, signal } = tools;
  if (list.find(id)?.files.length === 0) await findFiles(id, tools);
  if (signal.aborted) return;
  // Files without content need no transfer and are settled here. The empty path means that none is
  // recorded for them.
  for (const { index, length } of missingFiles(list.find(id))) if (length === 0) markFileComplete(list, id, index, "");
  // Read again, since the steps above have replaced the task in the list.
  const task = list.find(id);
  if (!task) return;
  if (allSelectedFilesCompleted(task)) return list.change(id, completedChanges(task));
  const pending = missingFiles(task);
  // Reached when the selection matches none of the files: nothing is missing, yet nothing is
  // complete. `runTorrentTask` turns the error into a failed task.
  if (pending.length === 0) throw new Error("The torrent has no files to download.");
  list.change(
    id,
    { state: "downloading", currentFileIndex: pending[0]!.index, downloadSpeedBytes: 0, errorMessage: null },
    "soon",
  );
  // Starts from the bytes of earlier runs, so that they don't count as speed: with 500 before and
  // 700 reported after two seconds, the speed is 100 bytes a second.
  const speeds = new RunSpeeds(task.fileDownloadedBytes);
  const { settings, engine } = tools;
  const results = await engine.startBackgroundTorrentDownload({
    jobId: id,
    source: task.source,
    downloadDirectory: task.downloadDirectory,
    folderName: task.storageKey,
    files: pending,
    initialBuffer: settings.initialBuffer,
    lookAhead: settings.lookAhead,
    maxCache: settings.maxCache,
    maxTotalCache: settings.maxTotalCache,
    minFreeSpace: settings.minFreeSpace,
    metadataTimeout: settings.metadataTimeout,
    signal,
    // `signal.aborted` is read at each report, not once at the start, so a stop takes effect from
    // the next report on.
    onStatus: (index, status) => noteProgress(list, id, { index, status, speeds, isWanted: !signal.aborted }),
    onPeerStats: ({ connectedSeeders, connectedLeechers, knownPeers }) =>
      list.change(id, { connectedSeeders, connectedLeechers, knownPeers }, "soon"),
  });
  // A file may already have been marked by its last status; marking it again adds nothing twice.
  for (const [index, { path }] of results) markFileComplete(list, id, index, path ?? "");
}

async function findFiles(id: string, { list, engine, settings, signal }: TaskRunTools): Promise<void> {
  // The caller has just found the task and nothing was awaited since, so it is there.
  const { source } = list.find(id)!;
  list.change(id, { state: "resolvingMetadata", errorMessage: null }, "soon");
  const { files, name } = await engine.resolveTorrentMetadata(source, settings.metadataTimeout, signal);
  const task = list.find(id);
  if (!task || signal.aborted) return;
  const totalBytes = selectedBytes(files, task.selectedFileIndexes);
  // The torrent's own name replaces the shown one unless it is blank. The storage key stays, and
  // with it the folder. Without "soon" this is saved at once.
  list.change(id, { files, totalBytes, displayName: name.trim() === "" ? task.displayName : name });
}

function missingFiles(task: TorrentDownloadTask | null) {
  return task ? selectedFiles(task).filter(({ index }) => !task.completedFileIndexes.has(index)) : [];
}

interface RunProgress {
  readonly index: number;
  readonly status: TarvixTorrentDownloadStatus;
  readonly speeds: RunSpeeds;
  /** False: the user has stopped it, and the last reports still come. */
  readonly isWanted: boolean;
}

/**
 * Takes one report about one file. Reports for a removed task or an unknown index are ignored.
 */
function noteProgress(list: TaskList, id: string, { index, status, speeds, isWanted }: RunProgress): void {
  const task = list.find(id);
  const file = task && fileAt(task, index);
  if (!file) return;
  const isComplete = status.state === "complete";
  const downloadSpeedBytes = speeds.note(index, status.downloadedBytes, isComplete);
  // Kept within the file's length: for a file of 100 bytes, 130 counts as 100 and -5 as 0. The
  // speed above uses the raw figure.
  const bytes = Math.min(file.length, Math.max(0, status.downloadedBytes));
  const fileDownloadedBytes = new Map(task.fileDownloadedBytes).set(index, bytes);
  const downloadedBytes = selectedDownloadedBytes(task, fileDownloadedBytes);
  const completed = isComplete && {
    completedFileIndexes: new Set(task.completedFileIndexes).add(index),
    downloadPaths: new Map(task.downloadPaths).set(index, status.path ?? ""),
  };
  // After a stop the bytes still count, but the state is left alone, or a late report would turn a
  // paused task back into a downloading one. A state outside `workStates` changes nothing either.
  const state = isWanted ? workStates.find((known) => known === status.state) : undefined;
  list.change(
    id,
    { ...(state && { state }), fileDownloadedBytes, downloadedBytes, downloadSpeedBytes, ...completed },
    "soon",
  );
}

/** `path`: where the file lies; empty for one without content. */
export function markFileComplete(list: TaskList, id: string, index: number, path: string): void {
  const task = list.find(id);
  const file = task && fileAt(task, index);
  if (!file) return;
  // A draft with the file already marked, because whether the task is complete must be judged with
  // this file included.
  const marked = {
    ...task,
    completedFileIndexes: new Set(task.completedFileIndexes).add(index),
    downloadPaths: path === "" ? task.downloadPaths : new Map(task.downloadPaths).set(index, path),
    fileDownloadedBytes: new Map(task.fileDownloadedBytes).set(index, file.length),
  };
  const { completedFileIndexes, downloadPaths, fileDownloadedBytes } = marked;
  list.change(id, {
    completedFileIndexes,
    downloadPaths,
    fileDownloadedBytes,
    ...(allSelectedFilesCompleted(marked)
      ? completedChanges(task)
      : {
          downloadedBytes: selectedDownloadedBytes(marked),
          downloadSpeedBytes: 0,
          currentFileIndex: null,
          errorMessage: null,
        }),
  });
}

/**
 * Sets the downloaded bytes to the total and clears speed and peers. The completed indexes aren't
 * included; callers must have them in the list or pass them in the same change.
 */
function completedChanges({ totalBytes }: TorrentDownloadTask) {
  return {
    state: "completed",
    downloadedBytes: totalBytes,
    currentFileIndex: null,
    ...noTorrentPeers,
    errorMessage: null,
  } as const;
}
