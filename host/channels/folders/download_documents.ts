import { constants, copyFile, lstat, mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { dirname, join, posix } from "node:path";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import type { DownloadDocumentCalls, DownloadFolder } from "../../../src/shared/channels/player.ts";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import { isManagedDownloadFolder } from "../../../src/shared/managed_folders.ts";
import { checkBelow, pathOfOutsideName, type ResolvePath } from "../allowed_paths.ts";
import { allocatedSize, filesBelow, readSubtitlesBeside } from "./folder_tree.ts";
import type { GrantedPlaces } from "./granted_places.ts";
import { incompleteName, isUnfinishedName, mediaTypeOf, ownPrefix } from "./media_names.ts";
import { freeName } from "./new_file.ts";

const managedName = /^(btih|torrent|source|media)_[^/\\]+$/;

/** The numbers under which other parts of the host know documents that are being written or lent. */
export class DocumentHandles {
  readonly #paths = new Map<number, string>();
  readonly #lent = new Map<number, string>();
  #last = 0;

  open(path: string): number {
    for (const [handle, other] of this.#paths) if (other === path) return handle;
    this.#paths.set(++this.#last, path);
    return this.#last;
  }

  /** A number of its own for each borrower, until it is given back. */
  lend(path: string): number {
    this.#lent.set(++this.#last, path);
    return this.#last;
  }

  takeBack(handle: number): void {
    this.#lent.delete(handle);
  }

  /** Null for a number that was never given out, or was given back. */
  pathOf(handle: number): string | null {
    return this.#paths.get(handle) ?? this.#lent.get(handle) ?? null;
  }

  /** A renamed document stays open under its number. */
  moved(from: string, to: string): void {
    for (const [handle, path] of this.#paths) if (path === from) this.#paths.set(handle, to);
  }
}

/** Downloads into folders that the user granted. */
export function createDownloadDocumentHandlers(
  places: GrantedPlaces,
  handles: DocumentHandles,
  resolvePath: ResolvePath,
): Handlers<DownloadDocumentCalls> {
  /** The folder of one download, whether it exists or not. */
  const folderOf = async ({ directory, folderName }: DownloadFolder) => {
    const root = await places.resolve(directory);
    const folder = folderName.trim() === "" ? root : pathOfOutsideName(root, folderName);
    await checkBelow(root, folder);
    return folder;
  };
  /** A target below a folder, with the folders on the way to it. */
  const targetOf = async (folder: string, name: string) => {
    const target = pathOfOutsideName(folder, name);
    await checkBelow(folder, target);
    await mkdir(dirname(target), { recursive: true });
    return target;
  };
  const managedFolders = async (directory: string, keep: readonly string[] = []) => {
    if (!(await places.isUsable(directory))) throw new PlatformError("saf_permission_required");
    const root = await places.resolve(directory);
    const entries = await readdir(root, { withFileTypes: true });
    return entries
      .filter((entry) => entry.isDirectory() && isManagedDownloadFolder(entry.name) && !keep.includes(entry.name))
      .map(({ name }) => join(root, name));
  };

  return {
    hasDownloadDirectoryAccess: ({ directory }) => places.isUsable(directory),

    async prepareSafDownloadTarget(args) {
      if (!(await places.isUsable(args.directory))) return null;
      const folder = await folderOf(args);
      await mkdir(folder, { recursive: true });
      const wanted = args.targetFileName?.trim() || "download";
      const { dir, base } = posix.parse(wanted.replaceAll("\\", "/"));
      const fresh = await targetOf(folder, `${dir}/${ownPrefix}${base}.part`);
      const renamed = pathOfOutsideName(folder, incompleteName(wanted));
      const path = (args.reuseIncomplete && (await isFile(renamed)) && renamed) || fresh;
      if (!args.reuseIncomplete) await rm(path, { force: true });
      await (await open(path, constants.O_WRONLY | constants.O_CREAT | (constants.O_NOFOLLOW ?? 0))).close();
      return {
        fd: handles.open(path),
        documentUri: places.nameBelow(args.directory, path),
        treeUri: places.nameBelow(args.directory, await places.resolve(args.directory)),
      };
    },

    async finalizeSafDownloadTarget({ documentUri, fileName }) {
      const path = await places.resolve(documentUri, { notRoot: true });
      const target = await targetOf(places.topFolderOf(documentUri), fileName);
      if (target === path) return documentUri;
      const free = await freeName(target);
      await rename(path, free);
      handles.moved(path, free);
      return places.nameBelow(documentUri, free);
    },

    async copyFileToSafDirectory(args) {
      const target = await targetOf(await folderOf(args), args.relativePath);
      const unfinished = `${target}.part`;
      try {
        await copyFile(await resolvePath(args.sourcePath), unfinished);
        await rename(unfinished, target);
      } catch (error) {
        await rm(unfinished, { force: true });
        throw error;
      }
      return places.nameBelow(args.directory, target);
    },

    async resolveSafDownloadFile(args) {
      const fits = async (path: string | null) => {
        const status = path === null ? null : await lstat(path).catch(() => null);
        return status?.isFile() && (args.expectedSize < 1 || status.size === args.expectedSize);
      };
      const preferred = await places.resolve(args.preferredUri).catch(() => null);
      if (await fits(preferred)) return args.preferredUri;
      const folder = await folderOf(args);
      const path = pathOfOutsideName(folder, args.fileName);
      await checkBelow(folder, path);
      return (await fits(path)) ? places.nameBelow(args.directory, path) : null;
    },

    async findCompletedSafDownload(args) {
      let largest: { path: string; name: string; size: number } | null = null;
      for await (const file of filesBelow(await folderOf(args), 0)) {
        if (mediaTypeOf(file.name)?.kind !== "video" || isUnfinishedName(file.name) || file.size < 1) continue;
        if (!largest || file.size > largest.size) largest = file;
      }
      if (!largest) return null;
      const nameOf = (path: string) => places.nameBelow(args.directory, path);
      return {
        uri: nameOf(largest.path),
        fileName: largest.name,
        sizeBytes: largest.size,
        subtitles: await readSubtitlesBeside(largest.path, nameOf),
      };
    },

    async deleteSafTorrentDownload(args) {
      if (!managedName.test(args.folderName)) throw new PlatformError("forbidden", "Not a managed download folder");
      const folder = await folderOf(args);
      const size = await allocatedSize(folder);
      await rm(folder, { recursive: true, force: true });
      return size;
    },

    async getSafManagedDownloadSize({ directory }) {
      let size = 0;
      for (const folder of await managedFolders(directory)) size += await allocatedSize(folder);
      return size;
    },

    async clearSafManagedDownloads({ directory, keep }) {
      let size = 0;
      for (const folder of await managedFolders(directory, keep)) {
        size += await allocatedSize(folder);
        await rm(folder, { recursive: true, force: true });
      }
      return size;
    },
  };
}

async function isFile(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => null))?.isFile() === true;
}
