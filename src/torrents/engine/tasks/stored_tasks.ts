/*
 * Writes the download tasks as JSON text and reads them back. Reading is lenient: a field of the
 * wrong kind takes a default, and an entry is dropped when it isn't an object or lacks an id or a
 * source. After that the states that depended on a running download are replaced, and the
 * downloaded total is counted anew.
 */
import { isJsonObject, type JsonObject, jsonText, parseJson } from "../../../shared/json/ordered_json.ts";
import { integerOr, listOrEmpty, objectOrEmpty, textOr, textsOf } from "../../../shared/json/value_or_default.ts";
import { localTimeText, timeOfText } from "../../../shared/local_time_text.ts";
import { noTorrentPeers, torrentFileFromMap } from "../../../shared/torrent_status.ts";
import { selectedDownloadedBytes } from "./task_values.ts";
import {
  type TarvixTorrentDownloadTaskState,
  type TorrentDownloadTask,
  torrentTaskStates,
} from "./torrent_download_task.ts";

/**
 * These need a run behind them, and none exists after a restart. Other states, such as "queued",
 * are restored as they were.
 */
const interruptedStates: readonly TarvixTorrentDownloadTaskState[] = [
  "waitingForPlayer",
  "waitingForConnection",
  "resolvingMetadata",
  "downloading",
];

export function storedTasksText(tasks: readonly TorrentDownloadTask[]): string {
  return jsonText(tasks.map(taskToJson));
}

/** What ran when the application ended is queued again, or waits for the user. */
export function tasksFromStoredText(text: string, resumes: boolean): TorrentDownloadTask[] {
  return listOrEmpty(parseJson(text))
    .filter(isJsonObject)
    .map(taskFromJson)
    .filter(({ id, source }) => id !== "" && source !== "")
    .map((task) => {
      // The sum is derived again from the files, so a stored total that disagrees with them has no
      // effect.
      const restored = { ...task, downloadedBytes: selectedDownloadedBytes(task) };
      if (!interruptedStates.includes(task.state)) return restored;
      // The stored speed belonged to a run that has ended.
      return { ...restored, state: resumes ? "queued" : "paused", downloadSpeedBytes: 0 };
    });
}

/**
 * Sets become lists and maps become objects, as JSON has neither. The peer counts are left out,
 * since they mean nothing after a restart. A new field of the task has to be added both here and
 * in `taskFromJson`.
 */
function taskToJson(task: TorrentDownloadTask): JsonObject {
  return {
    id: task.id,
    source: task.source,
    displayName: task.displayName,
    identityKey: task.identityKey,
    storageKey: task.storageKey,
    downloadDirectory: task.downloadDirectory,
    state: task.state,
    createdAt: localTimeText(task.createdAt),
    updatedAt: localTimeText(task.updatedAt),
    files: task.files,
    selectedFileIndexes: [...task.selectedFileIndexes],
    sequentialDownload: task.sequentialDownload,
    currentFileIndex: task.currentFileIndex,
    completedFileIndexes: [...task.completedFileIndexes],
    downloadPaths: Object.fromEntries(task.downloadPaths),
    fileDownloadedBytes: Object.fromEntries(task.fileDownloadedBytes),
    downloadedBytes: task.downloadedBytes,
    totalBytes: task.totalBytes,
    downloadSpeedBytes: task.downloadSpeedBytes,
    errorMessage: task.errorMessage,
  };
}

/**
 * An empty id or source marks the entry as unusable, and `tasksFromStoredText` then drops it. The
 * other defaults keep the task: an unknown state becomes "paused", so that nothing starts by
 * itself.
 */
function taskFromJson(json: JsonObject): TorrentDownloadTask {
  const storageKey = textOr(json.storageKey, "");
  return {
    id: textOr(json.id, ""),
    source: textOr(json.source, ""),
    displayName: textOr(json.displayName, "Torrent"),
    identityKey: textOr(json.identityKey, storageKey),
    storageKey,
    downloadDirectory: textOr(json.downloadDirectory, ""),
    state: torrentTaskStates.find((state) => state === json.state) ?? "paused",
    createdAt: timeOfText(json.createdAt) ?? Date.now(),
    updatedAt: timeOfText(json.updatedAt) ?? Date.now(),
    files: listOrEmpty(json.files).map(torrentFileFromMap),
    selectedFileIndexes: integers(json.selectedFileIndexes),
    sequentialDownload: json.sequentialDownload === true,
    currentFileIndex: integerOr(json.currentFileIndex, null),
    completedFileIndexes: integers(json.completedFileIndexes),
    downloadPaths: new Map(byFileIndex(textsOf(json.downloadPaths))),
    fileDownloadedBytes: new Map(
      byFileIndex(objectOrEmpty(json.fileDownloadedBytes)).flatMap(([index, value]) => {
        const bytes = integerOr(value, null);
        // An empty list makes `flatMap` drop the entry: `{ 1: "x", 2: 5 }` leaves only 2 with 5
        // bytes.
        return bytes === null ? [] : [[index, bytes]];
      }),
    ),
    downloadedBytes: integerOr(json.downloadedBytes, 0),
    totalBytes: integerOr(json.totalBytes, 0),
    ...noTorrentPeers,
    downloadSpeedBytes: integerOr(json.downloadSpeedBytes, 0),
    errorMessage: textOr(json.errorMessage, null),
  };
}

function integers(value: unknown): Set<number> {
  // What isn't an integer is left out rather than turned into 0, which would be a valid file
  // index.
  return new Set(listOrEmpty(value).flatMap((item) => integerOr(item, null) ?? []));
}

/**
 * JSON keys are texts, so they are turned back into numbers; a key with anything but digits, such
 * as "b" or "-1", is skipped.
 */
function byFileIndex<T>(object: Readonly<Record<string, T>>): [index: number, value: T][] {
  return Object.entries(object)
    .filter(([key]) => /^\d+$/.test(key))
    .map(([key, value]) => [Number(key), value]);
}
