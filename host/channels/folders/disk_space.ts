import { spawn } from "node:child_process";
import { lstat, mkdir, readdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import type { DiskCalls } from "../../../src/shared/channels/player.ts";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import { freeSpaceAt } from "../../storage/free_space.ts";
import { systemOpener } from "../../system_opener.ts";
import { pathOfOutsideName } from "../allowed_paths.ts";
import { allocatedSize } from "./folder_tree.ts";
import type { Places } from "./places.ts";

export function createDiskHandlers(places: Places, folders: { downloads: string; cache: string }): Handlers<DiskCalls> {
  return {
    async getPublicDownloadDirectory({ folderName }) {
      const path = folderName?.trim() ? pathOfOutsideName(folders.downloads, folderName) : folders.downloads;
      await mkdir(path, { recursive: true });
      // The settings may name another folder one day, and what lies here stays the application's
      if (path !== folders.downloads) await places.add(path, "written");
      return path;
    },

    async clearCache() {
      const cache = join(folders.cache, "player_media_cache");
      for (const name of await readdir(cache).catch(() => [])) {
        await rm(join(cache, name), { recursive: true, force: true });
      }
    },

    getFreeDiskSpace: async ({ path }) => freeSpaceAt(await places.resolve(path)),

    getAllocatedPathSize: async ({ path }) => allocatedSize(await places.resolve(path)),

    async openDownloadDirectory({ path, folderName }) {
      const root = await places.resolve(path);
      const folder = folderName ? await places.resolve(pathOfOutsideName(root, folderName)).catch(() => root) : root;
      const status = await lstat(folder).catch(() => null);
      if (!status) throw new PlatformError("not_found", "This folder is gone");
      await openInFileManager(status.isDirectory() ? folder : dirname(folder));
    },
  };
}

async function openInFileManager(folder: string): Promise<void> {
  const none = new PlatformError("no_file_manager", "No file manager opened");
  const program = systemOpener();
  if (!program) throw none;
  const child = spawn(program, [folder], { detached: true, stdio: "ignore" });
  child.unref();
  await new Promise<void>((resolve, reject) => {
    child.on("error", () => reject(none));
    // The Windows program ends with 1 also when it opened.
    child.on("exit", (code) => (code === 0 || process.platform === "win32" ? resolve() : reject(none)));
    setTimeout(resolve, 2000).unref();
  });
}
