/*
 * Saves a translation as an .srt file and answers where it lies. The folder of a torrent comes
 * first, then the folder of a local film, then "translated_subtitles" among the downloads. A
 * folder is wrapped as a Place, through which saveUnderFreeName looks for a name that is free or
 * already holds the same text; a film with a content address is left to the player channel
 * instead. A failure beside the film still leads to the downloads, while a failure in the other
 * two places is logged and answered with null.
 */
import { channelNames, platform } from "../../../platform/index.ts";
import {
  isSafStoragePath,
  publicDownloadDirectory,
  requirePlainDirectory,
  resolveDownloadDirectory,
} from "../../../player_kit/settings/download_directory.ts";
import { isTorrent, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { torrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import { cleanFileName } from "../../../shared/clean_file_name.ts";
import { pathOfFileAddress } from "../../../shared/file_address.ts";
import { errorText, log } from "../../../shared/log.ts";
import { randomUuid } from "../../../shared/random_uuid.ts";
import { withoutSubtitleExtension } from "../../../shared/subtitles/files/subtitle_file_names.ts";

/** A folder of downloads, and the one in it that belongs to a medium. */
interface SubtitleFolder {
  /**
   * Either a plain path or a SAF location; saveInFolder tells them apart.
   */
  readonly directory: string;
  readonly folderName: string;
}

/** Lays a translation beside the film, else among the downloads. Answers where; null when it could not be saved. */
export async function saveTranslatedSubtitleFile(
  subtitleName: string,
  language: string,
  text: string,
  film: TarvixDataSource | null,
): Promise<string | null> {
  const name = translatedFileName(subtitleName, language);
  try {
    const folder = film && (await torrentFolderOf(film));
    // When saving in the torrent's folder fails, the downloads are not tried: the error goes
    // straight to the catch below.
    if (folder) return await saveInFolder(folder, name, text);
    const beside = film?.type === "file" ? await tryBeside(text, name, film.url) : null;
    if (beside) return beside;
    return await saveInFolder(
      { directory: await resolveDownloadDirectory(), folderName: "translated_subtitles" },
      name,
      text,
    );
  } catch (error) {
    log(`Unable to save translated subtitle: ${errorText(error)}`);
    return null;
  }
}

/** Of a path or the address of a document. Null when the medium isn't there. */
async function writeSubtitleNextToMedia(text: string, fileName: string, media: string): Promise<string | null> {
  const location = media.trim();
  // A content address is no path, so the platform has to find the folder and write the file
  // itself.
  if (location.startsWith("content://")) {
    const place = { mediaUri: location, fileName, content: text };
    return platform().channel(channelNames.player).invoke("saveSubtitleBesideMedia", place);
  }
  const path = pathOfFileAddress(location);
  // Asked before anything is written, because saving creates missing folders and would otherwise
  // make one for a medium that isn't there.
  if (path === "" || (await platform().files.status(path))?.kind !== "file") return null;
  // Whichever separator comes last counts: "C:\films/a.mkv" gives "C:\films".
  const folder = path.slice(0, Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")));
  return saveUnderFreeName(plainPlace(folder, text), fileName.replaceAll("\\", "/"), text);
}

/** "Season 1/Film.es.srt" for "Season 1\Film.EN.srt". */
function translatedFileName(subtitleName: string, language: string): string {
  // Parts that are empty or only dots are dropped after cleaning, so ".." in a subtitle's name
  // does not become a step up in the path. The folders that remain are kept.
  const parts = subtitleName
    .split(/[/\\]/)
    .map(cleanFileName)
    .filter((part) => !/^\.*$/.test(part));
  // The last part is the file. If nothing is left of it, as with the name "..", it is called
  // "subtitle".
  const base = withoutSubtitleExtension(parts.pop() ?? "").trim() || "subtitle";
  return [...parts, `${base}.${language}.srt`].join("/");
}

/**
 * Turns a failure into null, so that the caller goes on to the downloads just as when the medium
 * is missing.
 */
async function tryBeside(text: string, name: string, media: string): Promise<string | null> {
  try {
    return await writeSubtitleNextToMedia(text, name, media);
  } catch (error) {
    log(`Unable to save translated subtitle beside media: ${errorText(error)}`);
    return null;
  }
}

/** Where the files of a torrent are kept; null for what has no folder of its own. */
async function torrentFolderOf(film: TarvixDataSource): Promise<SubtitleFolder | null> {
  const { downloadDirectory, downloadSubfolder, downloadCompleteTorrents } = film.torrentConfiguration;
  // Settings that name both parts are enough, whatever the type of the film; the torrent streams
  // need not be asked.
  if (downloadDirectory && downloadSubfolder) return { directory: downloadDirectory, folderName: downloadSubfolder };
  if (!isTorrent(film)) return null;
  // The public downloads stand in only when whole torrents are kept. Without a directory or a
  // folder name the answer is null, and the film is handled like any other.
  const directory = downloadDirectory || (downloadCompleteTorrents ? await publicDownloadDirectory() : null);
  const folderName = downloadSubfolder || (await torrentStreams()?.torrentStorageKey(film.url));
  return directory && folderName ? { directory, folderName } : null;
}

async function saveInFolder({ directory, folderName }: SubtitleFolder, name: string, text: string): Promise<string> {
  if (!isSafStoragePath(directory)) {
    // Awaited before the first write, so that a rejection leaves nothing behind.
    await requirePlainDirectory(directory);
    return saveUnderFreeName(plainPlace(`${directory}/${folderName}`, text), name, text);
  }
  const { files, directories } = platform();
  const channel = platform().channel(channelNames.player);
  // The channel copies from a file, not from a text. The random part keeps two savings at the same
  // time from sharing one file.
  const sourcePath = `${directories.temporary}/translated-${randomUuid()}.srt`;
  await files.write(sourcePath, text);
  const granted: Place = {
    find: (fileName) =>
      channel.invoke("resolveSafDownloadFile", {
        directory,
        folderName,
        fileName,
        expectedSize: 0,
        preferredUri: null,
      }),
    save: (relativePath) =>
      channel.invoke("copyFileToSafDirectory", { directory, folderName, relativePath, sourcePath }),
  };
  // The temporary file has to last until the name is settled and the copy is made. It is removed
  // after a failure too, and a failed removal does not change the outcome.
  return saveUnderFreeName(granted, name, text).finally(() => files.remove(sourcePath).catch(() => {}));
}

/** Where the text is to go. Both answer the location of a file. */
interface Place {
  /**
   * Null means that the name is free.
   */
  find(name: string): Promise<string | null>;
  save(name: string): Promise<string>;
}

function plainPlace(folder: string, text: string): Place {
  const { files } = platform();
  return {
    // A folder of that name counts as taken too, since any status at all does.
    find: async (name) => ((await files.status(`${folder}/${name}`)) === null ? null : `${folder}/${name}`),
    async save(name) {
      const path = `${folder}/${name}`;
      // The name may bring folders of its own, as in "Season 1/Film.es.srt", so the parent is cut
      // from the full path.
      await files.createFolder(path.slice(0, path.lastIndexOf("/")));
      await files.write(path, text);
      return path;
    },
  };
}

/** Replaces no other file, as in "Film.es (2).srt"; one with the same text is taken as it is. */
async function saveUnderFreeName(place: Place, name: string, text: string): Promise<string> {
  // Has no upper limit: it ends at the first free name or at a file with the same text. Saving
  // "one", "two" and "one" again gives the plain name, "(2)" and the plain name once more.
  for (let count = 1; ; count++) {
    const free = count === 1 ? name : name.replace(/\.srt$/, ` (${count}).srt`);
    const present = await place.find(free);
    if (present === null) return place.save(free);
    // A file that cannot be read counts as different, so it is left alone and the next number is
    // tried.
    const content = await platform()
      .files.readText(present)
      .catch(() => null);
    if (content === text) return present;
  }
}
