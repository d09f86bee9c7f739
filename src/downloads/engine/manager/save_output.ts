/*
 * Moves a finished film and its subtitle files from the work folder into the folder the user
 * chose. Two ways of saving stand behind the same `save` method: a granted SAF folder is filled
 * through the player channel, a plain directory through the platform's file functions. The film
 * goes first and must succeed; subtitles follow one by one. In a plain directory `willSave` is
 * given the film's address before the move, and a later attempt uses the address in the record to
 * recognise a film that has already left the work folder.
 */
import { channelNames, PlatformError, platform } from "../../../platform/index.ts";
import { isSafStoragePath, requirePlainDirectory } from "../../../player_kit/settings/download_directory.ts";
import type { NativeMediaDownloadTask } from "../../../shared/downloads/download_task.ts";
import { errorText, log } from "../../../shared/log.ts";
import { makeDownloadFolder } from "../../../torrents/engine/download_place.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";

interface SavedOutput {
  readonly outputUri: string;
  readonly outputFileName: string;
  readonly subtitleUris: readonly string[];
}

interface SavingSteps {
  /** Before the film gets its place, so that it is found there after a crash. */
  willSave(outputUri: string): Promise<unknown>;
  /** The film is saved; `number` counts from 1. */
  onSubtitle(number: number, count: number): void;
}

/** Puts the film and the subtitles beside it into the user's folder. What an earlier attempt saved stays. */
export async function saveDownloadOutput(
  record: MediaDownloadRecord,
  plan: NativeMediaDownloadTask,
  { willSave, onSubtitle }: SavingSteps,
): Promise<SavedOutput> {
  const isGranted = isSafStoragePath(record.downloadDirectory);
  const place = isGranted ? grantedPlace(record) : plainPlace(record);
  try {
    const outputUri = await place.save(plan.outputPath, plan.outputFileName, willSave);
    if (!outputUri) {
      throw new UnsupportedMediaSourceException(
        "Android no pudo guardar el video.",
        "Android could not save the video.",
      );
    }
    const sidecars = plan.resources.filter(({ role }) => role === "subtitle");
    const subtitleUris: string[] = [];
    for (const [index, { path, fileName }] of sidecars.entries()) {
      onSubtitle(index + 1, sidecars.length);
      const uri = await place.save(path, fileName);
      // A subtitle for which `save` answers null is left out of the result, whereas an error
      // thrown by `save` fails the whole call.
      if (uri) subtitleUris.push(uri);
    }
    // A granted folder gives addresses, not paths
    const outputFileName = isGranted ? plan.outputFileName : outputUri.slice(outputUri.lastIndexOf("/") + 1);
    // For a plain folder the name is cut from the address, because `freePath` may have turned
    // `film.mp4` into `film (2).mp4`.
    return { outputUri, outputFileName, subtitleUris };
  } catch (error) {
    // Anything but a `PlatformError` keeps its own type and text; only faults of the platform are
    // put into words for the user here.
    if (!(error instanceof PlatformError)) throw error;
    log(`[MediaDownload][${record.id}] ${errorText(error)}`);
    if (error.code === "no_space") throw UnsupportedMediaSourceException.for("disk_full");
    throw new UnsupportedMediaSourceException(
      "No se pudo guardar el video en la carpeta de descargas.",
      "The video could not be saved in the download folder.",
    );
  }
}

/** Whether the film left the work folder for its own place before a crash. */
export async function isOutputSaved(
  { downloadDirectory, folderName, outputUri }: MediaDownloadRecord,
  { outputPath }: NativeMediaDownloadTask,
): Promise<boolean> {
  const { files } = platform();
  if (!outputUri?.startsWith(`${downloadDirectory}/${folderName}/`)) return false;
  // Both halves count: a source that is still there means the move has not ended, and a missing
  // target means there is no film to keep.
  return (await files.status(outputPath)) === null && (await files.status(outputUri))?.kind === "file";
}

interface Place {
  /** Null when there was nothing to save. */
  save(from: string, fileName: string, willSave?: (uri: string) => Promise<unknown>): Promise<string | null>;
}

function grantedPlace({ downloadDirectory: directory, folderName }: MediaDownloadRecord): Place {
  return {
    // `willSave` is never called on this way, since the address is known only from the answer to
    // the copy. An empty answer becomes null, which is fatal for the film but not for a subtitle.
    async save(sourcePath, relativePath) {
      const answer = await platform()
        .channel(channelNames.player)
        .invoke("copyFileToSafDirectory", { directory, folderName, relativePath, sourcePath });
      return answer || null;
    },
  };
}

function plainPlace({ downloadDirectory, folderName, outputUri }: MediaDownloadRecord): Place {
  const { files } = platform();
  const folder = `${downloadDirectory}/${folderName}`;
  return {
    async save(from, fileName, willSave) {
      await requirePlainDirectory(downloadDirectory);
      if (!(await files.status(from))) {
        // The source is gone, so an earlier attempt may have moved it. The film is looked for at
        // its recorded address, which may carry a number; a subtitle comes without `willSave` and
        // is looked for under its plain name.
        const earlier = willSave ? (outputUri ?? "") : `${folder}/${fileName}`;
        return earlier && (await files.status(earlier)) ? earlier : null;
      }
      await makeDownloadFolder(folder);
      const target = await freePath(`${folder}/${fileName}`);
      // Awaited before the move: if the application dies in between, the address is already known
      // to the caller.
      await willSave?.(target);
      await saveFileSafely(from, target);
      return target;
    },
  };
}

/** Nothing that is there is written over. */
async function freePath(path: string): Promise<string> {
  // Splits off the last extension only: `/d/film.es.srt` gives `/d/film.es` and `.srt`, so the
  // second try is `/d/film.es (2).srt`. Without a dot in the last part the extension is empty and
  // the number goes to the end.
  const [, name, extension] = /^(.*?)((?:\.[^./]*)?)$/.exec(path)!;
  for (let number = 1; ; number++) {
    const free = number === 1 ? path : `${name} (${number})${extension}`;
    if (!(await platform().files.status(free))) return free;
  }
}

/** Also onto another disk; a file has its name only once it is whole. */
async function saveFileSafely(from: string, to: string): Promise<void> {
  const { files } = platform();
  // A file name may hold folders of its own, as in `subs/es.srt`, so the parent of the target can
  // be deeper than the download's folder.
  await files.createFolder(to.slice(0, to.lastIndexOf("/")));
  try {
    await files.rename(from, to);
  } catch {
    const unfinished = `${to}.part`;
    try {
      await files.copy(from, unfinished);
      await files.rename(unfinished, to);
    } catch (error) {
      // A fault while cleaning up is swallowed, so that the caller gets the error of the copy or
      // rename.
      await files.remove(unfinished).catch(() => {});
      throw error;
    }
    // The source goes last, once the target is whole; a fault before this leaves it for another
    // attempt.
    await files.remove(from);
  }
}
