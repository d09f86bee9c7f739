import { channelNames, PlatformError, platform } from "../../../platform/index.ts";
import { findOrNull } from "../../../services/registry.ts";
import { errorText, log } from "../../../shared/log.ts";
import { isManagedDownloadFolder } from "../../../shared/managed_folders.ts";
import { isSafStoragePath } from "../download_directory.ts";

const playerChannel = () => platform().channel(channelNames.player);

/** In bytes, as all sizes here. Null when it can't be told. */
export async function freeDiskSpace(path: string): Promise<number | null> {
  try {
    return await playerChannel().invoke("getFreeDiskSpace", { path });
  } catch (error) {
    log(`Unable to read free storage space: ${errorText(error)}`);
    return null;
  }
}

/** Elsewhere in the home the folder would open on a screen that nobody sees. */
export const canOpenFolders = (): boolean => platform().device.hasFiles;

/** In the device's own view of its files. */
export async function openDownloadFolder(path: string, folderName: string | null = null): Promise<void> {
  await playerChannel().invoke("openDownloadDirectory", { path, folderName });
}

/** The length of a file, or of all files in a folder. Links and what can't be read count nothing. */
async function entitySize(path: string): Promise<number> {
  const status = await platform()
    .files.status(path)
    .catch(() => null);
  if (status?.kind === "folder") return folderSize(path);
  return status?.kind === "file" ? status.size : 0;
}

async function folderSize(path: string): Promise<number> {
  const entries = await platform()
    .files.list(path)
    .catch(() => []);
  let sum = 0;
  for (const { kind, name, size } of entries) {
    if (kind === "file") sum += size;
    else if (kind === "folder") sum += await folderSize(`${path}/${name}`);
  }
  return sum;
}

export function playerCacheSize(): Promise<number> {
  return entitySize(`${platform().directories.cache}/player_media_cache`);
}

/** Answers what became free. */
export async function clearPlayerCache(): Promise<number> {
  const size = await playerCacheSize();
  await playerChannel().invoke("clearCache", {});
  return size;
}

/** Of the downloads that the application put into a folder; nothing else there counts. */
export async function managedDownloadsSize(directory: string): Promise<number> {
  if (isSafStoragePath(directory)) {
    try {
      return await playerChannel().invoke("getSafManagedDownloadSize", { directory });
    } catch (error) {
      // Nothing was ever put where the application was never let in
      const isUnused = error instanceof PlatformError && error.code === "saf_permission_required";
      if (isUnused && !directory.startsWith("content://")) return 0;
      throw error;
    }
  }
  let sum = 0;
  for (const folder of await managedFolders(directory)) sum += await entitySize(folder);
  return sum;
}

/** Deletes those downloads, but for what is still being written. Answers what became free. */
export async function clearManagedDownloads(directory: string): Promise<number> {
  const keep = findOrNull("webDownloadStorage")?.foldersInUse() ?? [];
  if (isSafStoragePath(directory)) return playerChannel().invoke("clearSafManagedDownloads", { directory, keep });
  let sum = 0;
  for (const folder of await managedFolders(directory, keep)) {
    const size = await entitySize(folder);
    await platform().files.remove(folder);
    sum += size;
  }
  return sum;
}

async function managedFolders(directory: string, keep: readonly string[] = []): Promise<string[]> {
  const { files } = platform();
  if ((await files.status(directory)) === null) return [];
  const entries = await files.list(directory);
  return entries
    .filter(({ kind, name }) => kind === "folder" && isManagedDownloadFolder(name) && !keep.includes(name))
    .map(({ name }) => `${directory}/${name}`);
}
