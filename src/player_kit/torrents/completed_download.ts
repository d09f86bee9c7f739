/*
 * Looks for a finished local copy of a torrent's video, with the subtitles found for it. The
 * queue's own record of finished paths is asked first. Without a path there, the torrent's folder
 * is searched, either through the platform's file calls or, for a granted folder, through the
 * player channel. A failure on the way is logged and counts as no copy, so the caller can go on to
 * stream.
 */
import { channelNames, platform } from "../../platform/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";
import { fileNameOfPath, type TarvixTorrentFile, type TarvixTorrentMetadata } from "../../shared/torrent_status.ts";
import { isVideoFileName } from "../../shared/video_file_name.ts";
import { isSafStoragePath, publicDownloadDirectory } from "../settings/download_directory.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import { fileNameOfPlace } from "../sources/source_kinds.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { discoverSubtitlesBesideFile } from "../subtitles/discover_subtitles.ts";
import { subtitleSourcesFromPickedFiles } from "../subtitles/picked_subtitles.ts";
import { torrentQueue, torrentStreams } from "./torrent_streams.ts";

/** A finished file that plays in place of its torrent. */
export interface CompletedDownloadMatch {
  /** A path, or the address of a document in a granted folder. */
  readonly location: string;
  readonly fileName: string;
  readonly sizeBytes: number;
  readonly subtitles: readonly TarvixSubtitlesSource[];
}

/** Null when there is no finished file, or it can't be told which of them was asked for. */
export async function findReusableDownload(
  { url, torrentConfiguration }: Pick<TarvixDataSource, "url" | "torrentConfiguration">,
  metadata: TarvixTorrentMetadata | null = null,
): Promise<CompletedDownloadMatch | null> {
  const { fileIndex, downloadDirectory, downloadSubfolder } = torrentConfiguration;
  try {
    const task = await torrentQueue()?.findTorrentTaskForSource(url);
    // A negative fileIndex means that no file was chosen, so the largest video stands in for it:
    // of two videos with 700 and 1400 bytes, the second.
    const path = task?.downloadPaths.get(fileIndex >= 0 ? fileIndex : indexOfFilm(task.files));
    // A recorded path settles the matter: if that file is gone or empty the answer is null, and
    // the folder isn't searched.
    if (path) return await completedFileAt(path);
    const chosen = metadata?.files.find(({ index }) => index === fileIndex);
    // The name and length of a chosen file come from the metadata alone. Without them any file
    // found in the folder might be the wrong episode.
    if (fileIndex >= 0 && !chosen) return null;
    const directory = downloadDirectory ?? (await publicDownloadDirectory());
    const folderName = downloadSubfolder ?? (await torrentStreams()?.torrentStorageKey(url));
    if (!folderName) return null;
    // The torrent may name a file with its folders, so just the last part is compared. The exact
    // length must agree too; with no file chosen everything passes.
    const isChosen = (name: string, size: number) =>
      !chosen || (name === fileNameOfPath(chosen.name) && size === chosen.length);
    if (isSafStoragePath(directory)) {
      // The channel answers with a single candidate. If that isn't the chosen file, no other one
      // in the folder is tried.
      const match = await findCompletedSafDownload(directory, folderName);
      return match && isChosen(match.fileName, match.sizeBytes) ? match : null;
    }
    return await largestFinishedVideo(`${directory}/${folderName}`, isChosen);
  } catch (error) {
    log(`Unable to reuse completed torrent download: ${errorText(error)}`);
    return null;
  }
}

/** The one that is streamed when none is chosen; -1: none. */
function indexOfFilm(files: readonly TarvixTorrentFile[]): number {
  // The filter makes a new array, so sorting it leaves the order of the task's files alone.
  const [largest] = files.filter(({ isVideo }) => isVideo).sort((a, b) => b.length - a.length);
  return largest?.index ?? -1;
}

/** Null when nothing is there any more. */
export async function completedFileAt(location: string): Promise<CompletedDownloadMatch | null> {
  const status = await platform().files.status(location);
  // An empty file is treated like a missing one.
  if (status?.kind !== "file" || status.size === 0) return null;
  const fileName = fileNameOfPlace(location);
  return { location, fileName, sizeBytes: status.size, subtitles: await discoverSubtitlesBesideFile(location) };
}

async function largestFinishedVideo(
  folder: string,
  isWanted: (name: string, size: number) => boolean,
): Promise<CompletedDownloadMatch | null> {
  const { files } = platform();
  if ((await files.status(folder)) === null) return null;
  const finished = (await files.list(folder)).filter(
    ({ kind, name, size }) => kind === "file" && size > 0 && isFinishedVideo(name) && isWanted(name, size),
  );
  if (finished.length === 0) return null;
  // Of files with equal size the one listed first stays, as a later one must be strictly larger.
  const largest = finished.reduce((best, file) => (file.size > best.size ? file : best));
  // The status is read again there, so a file that vanished after the listing gives null.
  return completedFileAt(`${folder}/${largest.name}`);
}

function isFinishedVideo(fileName: string): boolean {
  const name = fileName.toLowerCase();
  // The name is in lower case by now, so the markers must be as well. "Film_Incompleted.mkv" is
  // turned down despite its video extension.
  const isPartial = name.includes("_incompleted.") || name.startsWith(".tarvix_");
  return !isPartial && isVideoFileName(name);
}

/**
 * Null means that nothing was found; a malformed answer throws instead, which findReusableDownload
 * catches.
 */
export async function findCompletedSafDownload(
  directory: string,
  folderName: string,
): Promise<CompletedDownloadMatch | null> {
  const answer = await platform()
    .channel(channelNames.player)
    .invoke("findCompletedSafDownload", { directory, folderName });
  if (answer === null) return null;
  // An answer that isn't an object becomes an empty one and fails the check below.
  const { uri, fileName, sizeBytes, subtitles } = isJsonObject(answer) ? answer : {};
  if (typeof uri !== "string" || typeof fileName !== "string" || !Number.isInteger(sizeBytes)) {
    throw new TypeError("Invalid completed SAF download response.");
  }
  return {
    location: uri,
    fileName,
    sizeBytes: sizeBytes as number,
    subtitles: subtitleSourcesFromPickedFiles(subtitles, fileName),
  };
}
