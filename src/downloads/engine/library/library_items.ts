/*
 * Turns web downloads, torrent files and the platform's media into entries of one shape and merges
 * them into the list that is shown. Each source has its own function; their results are joined in
 * order of preference before mergeLibraryItems, which keeps the first of several equal entries.
 * Putting the device's media first would therefore lose the download or torrent that a file
 * belongs to. librarySignature works on the records and tasks themselves, so a change can be
 * noticed without building the list.
 */
import type { MediaLibraryEntry } from "../../../shared/channels/player.ts";
import { integerOr, textOr } from "../../../shared/json/value_or_default.ts";
import type { TorrentDownloadTask } from "../../../torrents/engine/tasks/torrent_download_task.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { type DeviceMediaKind, deviceMediaKinds, type LibraryItem } from "./library_item.ts";

/** The same in every language, since the entries are grouped by them. */
export const webDownloadsSection = "Descargas web";
export const torrentsSection = "Torrents";
export const deviceSection = "Dispositivo";
const noName = "Sin nombre";

/**
 * Lower case and without the dot, as isAudioName compares them.
 */
const audioExtensions = new Set("aac ac3 eac3 flac m4a mp3 ogg opus wav wma".split(" "));

export function webDownloadItems(newestFirst: readonly MediaDownloadRecord[]): LibraryItem[] {
  return newestFirst.flatMap((record) => {
    const path = record.outputUri?.trim();
    if (record.state !== "completed" || !path) return [];
    // The title also decides the kind: "song.m4a" is audio, whereas a record without a file name
    // falls back to the analysed title, which is a video unless it ends like an audio file.
    const title = record.outputFileName?.trim() || record.analysis.title;
    return {
      path,
      title,
      kind: isAudioName(title) ? "audio" : "video",
      modifiedAt: record.createdAt,
      section: webDownloadsSection,
      collection: record.analysis.title,
      sizeBytes: record.totalBytes >= 1 ? record.totalBytes : record.downloadedBytes,
      durationMs: 0,
      origin: "webDownload",
      webDownloadId: record.id,
      torrentTaskId: null,
      torrentFileIndex: null,
    };
  });
}

export function torrentFileItems(tasks: readonly TorrentDownloadTask[]): LibraryItem[] {
  return tasks.flatMap((task) =>
    task.files.flatMap((file) => {
      const path = task.downloadPaths.get(file.index)?.trim();
      // The torrent's own mark for video goes before the name. What is neither gets null and is
      // left out below.
      const kind: DeviceMediaKind | null = file.isVideo ? "video" : isAudioName(file.name) ? "audio" : null;
      // A path alone isn't enough, since a file can have one before it is complete.
      if (!task.completedFileIndexes.has(file.index) || !kind || !path) return [];
      return {
        path,
        title: file.name.split(/[\\/]/).at(-1)!,
        kind,
        modifiedAt: task.updatedAt,
        section: torrentsSection,
        collection: task.displayName,
        sizeBytes: file.length,
        durationMs: 0,
        origin: "torrent",
        webDownloadId: null,
        torrentTaskId: task.id,
        torrentFileIndex: file.index,
      };
    }),
  );
}

/** From the platform's list of media, in which anything may be missing. */
export function deviceLibraryItem(entry: Readonly<Partial<Record<keyof MediaLibraryEntry, unknown>>>): LibraryItem {
  // "Movies/Holiday/" splits into "Movies", "Holiday" and an empty part; without the filter that
  // empty part would become the collection.
  const folders = textOr(entry.relativePath, "")
    .split(/[\\/]/)
    .map((folder) => folder.trim())
    .filter(Boolean);
  // An entry without an address gets an empty path, which mergeLibraryItems drops.
  return {
    path: textOr(entry.uri, ""),
    title: textOr(entry.name, noName),
    kind: textOr(entry.kind, "").toLowerCase() === "audio" ? "audio" : "video",
    modifiedAt: integerOr(entry.modifiedMs, 0),
    section: sectionOf(folders),
    collection: folders.at(-1) ?? deviceSection,
    sizeBytes: integerOr(entry.sizeBytes, 0),
    durationMs: integerOr(entry.durationMs, 0),
    origin: "device",
    webDownloadId: null,
    torrentTaskId: null,
    torrentFileIndex: null,
  };
}

/** Each medium once, as its first entry has it; videos before audio, the newest first. */
export function mergeLibraryItems(items: readonly LibraryItem[]): LibraryItem[] {
  const paths = new Set<string>();
  const names = new Set<string>();
  // Asks and remembers in one step: `add` returns the set, which counts as true, so a key is new
  // only the first time.
  const isNew = (keys: Set<string>, key: string) => !keys.has(key) && keys.add(key);
  // Doubles go before the sorting, so the order of the sources decides which one stays, not its
  // date. Kinds sort by their place in deviceMediaKinds, and entries equal in kind, date and name
  // keep the order they came in.
  return items
    .filter(({ path, title, sizeBytes, kind }) => {
      const place = path.trim().toLowerCase();
      if (place === "" || !isNew(paths, place)) return false;
      // The same file can be listed under two paths, so title, size and kind together count as
      // well. An unknown size would match too much and is never compared.
      return sizeBytes <= 0 || isNew(names, `${title.trim().toLowerCase()}|${sizeBytes}|${kind}`);
    })
    .map((item) => ({ item, name: item.title.toLowerCase() }))
    .sort(
      (a, b) =>
        deviceMediaKinds.indexOf(a.item.kind) - deviceMediaKinds.indexOf(b.item.kind) ||
        b.item.modifiedAt - a.item.modifiedAt ||
        (a.name < b.name ? -1 : Number(a.name > b.name)),
    )
    .map(({ item }) => item);
}

/** Changes whenever the downloads give the library something else to show, and not while they merely progress. */
export function librarySignature(
  newestFirst: readonly MediaDownloadRecord[],
  tasks: readonly TorrentDownloadTask[],
): string {
  // Unfinished downloads are left out, so their progress can't change the text.
  const web = newestFirst.filter(({ state }) => state === "completed").map(({ id, outputUri }) => `${id}:${outputUri}`);
  const torrents = tasks.map(({ id, completedFileIndexes }) => {
    // A set keeps the order in which files were completed; sorted as numbers, {3, 0, 1, 2} gives
    // "0, 1, 2, 3" whichever came first.
    const indexes = [...completedFileIndexes].sort((a, b) => a - b);
    return `${id}:[${indexes.join(", ")}]`;
  });
  return `${web.join("|")}//${torrents.join("|")}`;
}

function sectionOf(folders: readonly string[]): string {
  const names = folders.map((folder) => folder.toLowerCase());
  // Looks at all folders before torrents are considered, so a path that fits both belongs to the
  // web downloads.
  if (names.some((name) => name.startsWith("media_") || name.includes("web_download"))) return webDownloadsSection;
  // Tied to the start of the name: "torrents_2024" and "torrents" fit, "mytorrents" doesn't.
  if (names.some((name) => /^(downloads_|torrents_|torrents$)/.test(name))) return torrentsSection;
  return folders.at(-1) ?? deviceSection;
}

function isAudioName(name: string): boolean {
  // Drops what follows a question mark first: "song.FLAC?part" becomes "song.flac" and then
  // "flac".
  const extension = name.toLowerCase().split("?")[0]!.split(".").at(-1)!;
  return audioExtensions.has(extension);
}
