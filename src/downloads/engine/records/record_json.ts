/*
 * Turns a download record into plain values for JSON and back. Reading is strict about the state,
 * the id and the folder name, while many other fields fall back to a default. A record stored in a
 * running state takes its sizes from `progress` where that has them.
 */
import type { JsonObject } from "../../../shared/json/ordered_json.ts";
import { requireMember } from "../../../shared/json/read_json.ts";
import { integerOr, listOrEmpty, objectOrEmpty, textOr } from "../../../shared/json/value_or_default.ts";
import { localTimeText, timeOfText } from "../../../shared/local_time_text.ts";
import { mediaAnalysisFromJson } from "../analysis/media_analysis.ts";
import { selectionFromJson, selectionToJson } from "../analysis/media_selection.ts";
import { keptText } from "../kept_texts.ts";
import { isRunningDownload, type MediaDownloadRecord, mediaDownloadStates } from "./media_download_record.ts";

/**
 * Speed, processing progress and `waitsFor` belong to a run, so they are written as 0, as null and
 * not at all; `recordFromJson` sets them afresh whatever was stored.
 */
export function recordToJson(record: MediaDownloadRecord): Record<string, unknown> {
  const { id, analysis, selection, downloadDirectory, folderName, createdAt, skipSsl, state, status } = record;
  const { downloadedBytes, totalBytes, completedResources, totalResources } = record;
  const { outputUri, outputFileName, subtitleUris, error } = record;
  return {
    id,
    analysis,
    selection: selectionToJson(selection),
    downloadDirectory,
    folderName,
    createdAt: localTimeText(createdAt),
    skipSsl,
    state,
    status,
    downloadedBytes,
    totalBytes,
    speedBytes: 0,
    completedResources,
    totalResources,
    processingProgress: null,
    outputUri,
    outputFileName,
    subtitleUris,
    error,
  };
}

/**
 * What ran when the application ended is paused now. Fails for a record that can't be used: its id and its folder become
 * parts of paths. `progress`: how far it came while it ran, by its id.
 */
export function recordFromJson(value: unknown, progress: JsonObject = {}): MediaDownloadRecord {
  const json = objectOrEmpty(value);
  // A missing state counts as queued, which isn't a running state, so such a record stays queued
  // and isn't paused.
  const stored = requireMember(mediaDownloadStates, json.state ?? "queued", "state");
  const wasRunning = isRunningDownload({ state: stored });
  const id = requireName(json.id, "id");
  // Only the keys that `progress` holds are replaced: stored sizes of 100 of 1000 with a progress
  // of `{ downloadedBytes: 900 }` give 900 of 1000. For a record that wasn't running it is
  // ignored, so a leftover entry can't change a completed one.
  const sizes = wasRunning ? { ...json, ...objectOrEmpty(progress[id]) } : json;
  return {
    id,
    analysis: mediaAnalysisFromJson(json.analysis),
    selection: selectionFromJson(json.selection),
    downloadDirectory: textOr(json.downloadDirectory, ""),
    folderName: requireName(json.folderName, "folderName"),
    createdAt: timeOfText(json.createdAt) ?? Date.now(),
    skipSsl: json.skipSsl === true,
    state: wasRunning ? "paused" : stored,
    status: wasRunning ? keptText("pausedByExit") : textOr(json.status, ""),
    waitsFor: null,
    downloadedBytes: sizeOf(sizes.downloadedBytes),
    totalBytes: sizeOf(sizes.totalBytes),
    speedBytes: 0,
    completedResources: sizeOf(sizes.completedResources),
    totalResources: sizeOf(sizes.totalResources),
    processingProgress: null,
    outputUri: textOr(json.outputUri, null),
    outputFileName: textOr(json.outputFileName, null),
    subtitleUris: listOrEmpty(json.subtitleUris).filter((uri) => typeof uri === "string"),
    error: textOr(json.error, null),
  };
}

function sizeOf(value: unknown): number {
  return Math.max(0, integerOr(value, 0));
}

function requireName(value: unknown, what: string): string {
  // Refuses slashes of both kinds, the null character and names made of dots alone: `..` fails,
  // `a..b` passes.
  const isName = typeof value === "string" && value !== "" && !/[/\\\0]/.test(value) && !/^\.+$/.test(value);
  if (isName) return value;
  throw new TypeError(`${what} is no name of a folder`);
}
