import { platform } from "../../../platform/index.ts";
import { presentDownloadDirectory } from "../../../player_kit/settings/download_directory.ts";
import { type DownloadPlace, movedPath, presentPlace } from "../../../torrents/engine/download_place.ts";
import type { MediaDownloadRecord } from "./media_download_record.ts";

/** The record with its folder where that lies now, or is going to lie: the present download folder after a move. */
export async function followMovedFolder(record: MediaDownloadRecord): Promise<MediaDownloadRecord> {
  const from = placeOf(record);
  const isNew = record.state !== "completed";
  const to = await presentPlace(from, { presentDirectory: presentDownloadDirectory, isNew });
  if (to === from) return record;
  const moved = (uri: string) => movedPath(uri, from, to);
  const { outputUri, subtitleUris } = record;
  return {
    ...record,
    downloadDirectory: to.directory,
    outputUri: outputUri && moved(outputUri),
    subtitleUris: subtitleUris.map(moved),
  };
}

/** Whether a finished film can be read, wherever its folder lies. */
export async function isFilmThere(record: MediaDownloadRecord): Promise<boolean> {
  const { outputUri } = await followMovedFolder(record);
  if (!outputUri) return false;
  const { files } = platform();
  return (await files.status(outputUri).catch(() => null))?.kind === "file";
}

export function placeOf({ downloadDirectory: directory, folderName }: MediaDownloadRecord): DownloadPlace {
  return { directory, folderName };
}
