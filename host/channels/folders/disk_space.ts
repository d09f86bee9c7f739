/*
 * Tells the page where downloads go and how much space is free or taken, empties the media cache
 * and opens a download folder in the system's file manager. Paths from the page are resolved by
 * places, and folder names are cleaned before they are joined to a root.
 */
import { lstat, mkdir, readdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import type { DiskCalls } from "../../../src/shared/channels/player.ts";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import { freeSpaceAt } from "../../storage/free_space.ts";
import { openWithSystem } from "../../system_opener.ts";
import { pathOfOutsideName } from "../allowed_paths.ts";
import { allocatedSize } from "./folder_tree.ts";
import type { Places } from "./places.ts";

export function createDiskHandlers(places: Places, folders: { downloads: string; cache: string }): Handlers<DiskCalls> {
  return {
    async getPublicDownloadDirectory({ folderName }) {
      // A blank name means the download folder itself; any other has to end up below it.
      const path = folderName?.trim() ? pathOfOutsideName(folders.downloads, folderName) : folders.downloads;
      // Only the last folder: the others may lie on a drive that is gone
      const isThere = await mkdir(path).then(
        () => true,
        (error: NodeJS.ErrnoException) => error.code === "EEXIST",
      );
      // The settings may name another folder one day, and what lies here stays the application's
      if (isThere && path !== folders.downloads) await places.add(path, "written");
      return path;
    },

    async clearCache() {
      const cache = join(folders.cache, "player_media_cache");
      // The cache folder itself stays. When it is missing there is nothing to clear, and that is
      // no error.
      for (const name of await readdir(cache).catch(() => [])) {
        await rm(join(cache, name), { recursive: true, force: true });
      }
    },

    getFreeDiskSpace: async ({ path }) => freeSpaceAt(await places.resolve(path)),

    getAllocatedPathSize: async ({ path }) => allocatedSize(await places.resolve(path)),

    async openDownloadDirectory({ path, folderName }) {
      const root = await places.resolve(path);
      // A subfolder that places doesn't resolve gives way to the root, so the user still sees the
      // folder around it.
      const folder = folderName ? await places.resolve(pathOfOutsideName(root, folderName)).catch(() => root) : root;
      // Asked beforehand, so that a missing folder can be told apart from a system that opened no
      // file manager.
      const status = await lstat(folder).catch(() => null);
      if (!status) throw new PlatformError("not_found", "This folder is gone");
      // For a file, the folder in which it lies is opened.
      const isOpen = await openWithSystem(status.isDirectory() ? folder : dirname(folder), 2000);
      if (!isOpen) throw new PlatformError("no_file_manager", "No file manager opened");
    },
  };
}
