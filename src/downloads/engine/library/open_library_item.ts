/*
 * Turns a library entry into a source the player can open. The entry's origin picks one of three
 * routes, each of which settles a path, a memory key, further ids of the same medium and the
 * subtitles, and then hands them to sourceOf. There the path is parsed, the further ids are merged
 * into the memory key, and the found subtitles are joined to those that parsing gave. A route that
 * finds its download or its file gone throws an ExplainedError with a text for the user.
 */
import { mergeMediaMemoryAliases } from "../../../player_kit/memory/media_identities.ts";
import { isSafStoragePath } from "../../../player_kit/settings/download_directory.ts";
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { parseMediaSource } from "../../../player_kit/sources/parse_media_source.ts";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { discoverSubtitlesBesideFile } from "../../../player_kit/subtitles/discover_subtitles.ts";
import { findCompletedSafDownload } from "../../../player_kit/torrents/completed_download.ts";
import { discoverTorrentFileSubtitles } from "../../../player_kit/torrents/discover_torrent_file_subtitles.ts";
import { findOrNull } from "../../../services/registry.ts";
import {
  deviceMediaId,
  libraryAliasIds,
  torrentFileMediaId,
  torrentMediaAliasIds,
} from "../../../shared/media_identities.ts";
import { ExplainedError, pick } from "../../../ui_kit/index.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { followMovedFolder } from "../records/saved_place.ts";
import type { LibraryItem } from "./library_item.ts";
import { webDownloadAliasIds, webDownloadMediaId } from "./media_ids.ts";

/** What plays an entry, with the subtitles beside it. Its failures can be shown to the user. */
export function openLibraryItem(item: LibraryItem): Promise<TarvixDataSource> {
  switch (item.origin) {
    case "webDownload":
      return openWebDownload(item);
    case "torrent":
      return openTorrentFile(item);
    case "device":
      return openDeviceMedium(item);
  }
}

/** Null for a download that left no file. */
export async function webDownloadDataSource(
  listed: MediaDownloadRecord,
  title: string | null = null,
): Promise<TarvixDataSource | null> {
  // From here on only the answered record counts, not the listed one: path, file name and
  // subtitles must come from the same state of the download.
  const record = await followMovedFolder(listed);
  // A missing outputUri and one of nothing but spaces both end as null, since trimming leaves no
  // text.
  const path = record.outputUri?.trim();
  if (!path) return null;
  return sourceOf(path, {
    name: record.outputFileName ?? title,
    memoryKey: webDownloadMediaId(record.id),
    aliases: [...webDownloadAliasIds(record.id), deviceMediaId(path), ...libraryAliasIds(path)],
    subtitles: await webDownloadSubtitleSources(record),
  });
}

async function openWebDownload({ webDownloadId, title }: LibraryItem): Promise<TarvixDataSource> {
  // Without a registered service the whole chain gives undefined, just as an id that no record
  // has, so both cases end in the same message below.
  const record = findOrNull("mediaDownloads")
    ?.recordsNewestFirst()
    .find(({ id }) => id === webDownloadId);
  const source = record && (await webDownloadDataSource(record, title));
  if (!source) {
    throw new ExplainedError(
      pick("La descarga web ya no está disponible.", "The web download is no longer available."),
    );
  }
  return source;
}

async function openTorrentFile({
  torrentTaskId,
  torrentFileIndex: index,
  title,
  kind,
}: LibraryItem): Promise<TarvixDataSource> {
  const torrents = findOrNull("torrentDownloads");
  const task = torrents?.tasks.peek().find(({ id }) => id === torrentTaskId);
  // The index is compared with null because 0 is an index too and would fail a plain truth test.
  if (!torrents || !task || index === null) {
    throw new ExplainedError(
      pick("La descarga torrent ya no está disponible.", "The torrent download is no longer available."),
    );
  }
  // The path comes from this check at the time of opening, not from the entry, so a file that has
  // gone since it was listed gives a message instead of a source that can't play.
  const path = await torrents.validateCompletedTorrentFile(task.id, index);
  if (!path) {
    throw new ExplainedError(pick("El archivo descargado ya no existe.", "The downloaded file no longer exists."));
  }
  // An index that the task doesn't list costs only precision: the subtitle search then goes by the
  // entry's title.
  const file = task.files.find((other) => other.index === index) ?? { name: title };
  return sourceOf(path, {
    name: title,
    memoryKey: torrentFileMediaId(index, task),
    aliases: [...torrentMediaAliasIds(index, task), deviceMediaId(path), ...libraryAliasIds(path)],
    subtitles: kind === "video" ? await discoverTorrentFileSubtitles(task, file) : [],
  });
}

/**
 * The path is the whole identity of such a medium, so the memory key is made from it and, unlike
 * in the other two routes, it isn't repeated among the aliases.
 */
async function openDeviceMedium({ path, title, kind }: LibraryItem): Promise<TarvixDataSource> {
  return sourceOf(path, {
    name: title,
    memoryKey: deviceMediaId(path),
    aliases: libraryAliasIds(path),
    subtitles: kind === "video" ? await discoverSubtitlesBesideFile(path) : [],
  });
}

interface SourceFacts {
  readonly name: string | null;
  readonly memoryKey: string;
  readonly aliases: readonly string[];
  readonly subtitles: readonly TarvixSubtitlesSource[];
}

/**
 * Parsing comes first, so a path that can't be parsed throws before any memory is merged. The
 * merge is awaited, so whoever gets the source can look up memoryKey at once. The key and the
 * subtitles stand after the spread and so win over what parsing set.
 */
async function sourceOf(path: string, { name, memoryKey, aliases, subtitles }: SourceFacts): Promise<TarvixDataSource> {
  const source = await parseMediaSource(path, { name });
  await mergeMediaMemoryAliases(aliases, memoryKey);
  return { ...source, memoryKey, subtitles: [...(source.subtitles ?? []), ...subtitles] };
}

async function webDownloadSubtitleSources(record: MediaDownloadRecord): Promise<readonly TarvixSubtitlesSource[]> {
  const { downloadDirectory: directory, folderName, subtitleUris, selection } = record;
  const { subtitleLabels } = selection;
  if (isSafStoragePath(directory)) {
    const found = await findCompletedSafDownload(directory, folderName);
    // Labels and addresses share their positions: with subtitleUris ["a", "b"] a source at "b" has
    // position 1 and takes the second label. An address that isn't listed gives -1, where no label
    // is, and the source keeps its own name.
    const labelOf = ({ name, urls }: TarvixSubtitlesSource) =>
      subtitleLabels[subtitleUris.indexOf(urls?.[0] ?? "")] ?? name;
    return found?.subtitles.map((source) => ({ ...source, name: labelOf(source) })) ?? [];
  }
  // A missing label is numbered from 1, so position 0 becomes "Subtitle 1"; that first one is also
  // the one selected by default.
  return subtitleUris.map((uri, index) =>
    createSubtitlesSource({
      type: "file",
      name: subtitleLabels[index] ?? `${pick("Subtítulo", "Subtitle")} ${index + 1}`,
      urls: [uri],
      selectedByDefault: index === 0,
    }),
  );
}
