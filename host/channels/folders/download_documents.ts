/*
 * Prepares, finishes, finds, measures and deletes downloads in granted folders. Places turns the
 * page's name for such a folder into a real path; folderOf and pathBelowFolder lead from there to
 * one download and one file in it. Answers go back through nameBeside, so the page gets names of
 * its own kind rather than real paths. Clearing in bulk depends on preparation: makeDownloadFolder
 * leaves a mark, which managedFolders later asks for.
 */
import { copyFile, lstat, mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import type { DownloadDocumentCalls, DownloadFolder } from "../../../src/shared/channels/player.ts";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import { downloadMark, isManagedDownloadFolder } from "../../../src/shared/managed_folders.ts";
import { moveFile } from "../../storage/move_file.ts";
import { checkBelow, pathOfOutsideName } from "../allowed_paths.ts";
import { allocatedSize, filesBelow, readSubtitles } from "./folder_tree.ts";
import { incompleteName, isUnfinishedName, mediaTypeOf } from "./media_names.ts";
import type { Places } from "./places.ts";

/**
 * One of the four prefixes, then at least one character and no slash: btih_ab fits, btih_ and
 * btih_a/b don't.
 */
const managedName = /^(btih|torrent|source|media)_[^/\\]+$/;

/**
 * Downloads into folders that the user granted. The torrent engine writes there as it does anywhere: each file has the
 * name of an unfinished one until it is whole.
 */
export function createDownloadDocumentHandlers(places: Places): Handlers<DownloadDocumentCalls> {
  /** The folder of one download, whether it exists or not. */
  const folderOf = async ({ directory, folderName }: DownloadFolder) => {
    const root = await places.resolve(directory);
    // A blank name gives the granted folder itself, so a caller that deletes has to rule that out
    // first.
    const folder = folderName.trim() === "" ? root : pathOfOutsideName(root, folderName);
    // A cleaned name can't climb out of the root, but a link on the way could still lead
    // elsewhere.
    await checkBelow(root, folder);
    return folder;
  };
  // Nothing has to exist yet: checkBelow ends without complaint at the first part that is missing.
  const pathBelowFolder = async (folder: string, name: string) => {
    const path = pathOfOutsideName(folder, name);
    await checkBelow(folder, path);
    return path;
  };
  // Gives the folders that count as the application's own. Links are no directories here and fall
  // out, as do the names in keep.
  const managedFolders = async (directory: string, keep: readonly string[] = []) => {
    if (!(await places.isUsable(directory))) throw new PlatformError("saf_permission_required");
    const root = await places.resolve(directory);
    const entries = await readdir(root, { withFileTypes: true });
    const folders = entries
      .filter((entry) => entry.isDirectory() && isManagedDownloadFolder(entry.name) && !keep.includes(entry.name))
      .map(({ name }) => join(root, name));
    if (places.isForDownloadsOnly(root)) return folders;
    // Where the user keeps other things too, a fitting name proves nothing, so the mark has to be
    // there as well.
    const areMarked = await Promise.all(folders.map((folder) => isFile(join(folder, downloadMark))));
    return folders.filter((_, index) => areMarked[index]);
  };

  return {
    hasDownloadDirectoryAccess: ({ directory }) => places.isUsable(directory),

    async prepareSafDownloadTarget(args) {
      // Missing access is an ordinary answer here, whereas copying and clearing throw.
      if (!(await places.isUsable(args.directory))) return null;
      const folder = await folderOf(args);
      const document = await pathBelowFolder(folder, incompleteName(args.targetFileName?.trim() || "download"));
      // Without reuse the download starts from nothing; otherwise the bytes that are already there
      // stay.
      if (!args.reuseIncomplete) await rm(document, { force: true });
      await makeDownloadFolder(folder);
      return {
        fd: await places.lend(places.nameBeside(args.directory, folder)),
        documentUri: places.nameBeside(args.directory, document),
        treeUri: args.directory,
      };
    },

    async finalizeSafDownloadTarget({ documentUri, fileName }) {
      // The name counts from the folder that topFolderOf gives, and may lead through subfolders.
      // Nothing is renamed here: a finished file has to be there under its final name already.
      const path = await pathBelowFolder(places.topFolderOf(documentUri), fileName);
      // An unfinished file may be about to come
      if (!isUnfinishedName(basename(path)) && !(await isFile(path))) throw new PlatformError("not_found");
      return places.nameBeside(documentUri, path);
    },

    async copyFileToSafDirectory(args) {
      // Made anew, it would lie on whatever disk is under its drive
      if (!(await places.isUsable(args.directory))) throw new PlatformError("saf_permission_required");
      const folder = await folderOf(args);
      const target = await pathBelowFolder(folder, args.relativePath);
      await makeDownloadFolder(folder);
      await mkdir(dirname(target), { recursive: true });
      // The copy lies beside its target, so the move stays within one folder, and a copy that
      // breaks off never carries the final name.
      const unfinished = `${target}.part`;
      try {
        await copyFile(await places.resolve(args.sourcePath), unfinished);
        await moveFile(unfinished, target);
      } catch (error) {
        // The copy may not have begun when this is reached, hence force. The caller gets the first
        // error.
        await rm(unfinished, { force: true });
        throw error;
      }
      return places.nameBeside(args.directory, target);
    },

    async resolveSafDownloadFile(args) {
      const fits = async (path: string | null) => {
        const status = path === null ? null : await lstat(path).catch(() => null);
        // An expected size below 1 means that it isn't known, and any file fits. With 500
        // expected, a file of 499 bytes is refused.
        return status?.isFile() && (args.expectedSize < 1 || status.size === args.expectedSize);
      };
      // A place that no longer resolves counts as a file that isn't there, so the search goes on
      // in the download's folder.
      const preferred = await places.resolve(args.preferredUri).catch(() => null);
      if (await fits(preferred)) return args.preferredUri;
      const path = await pathBelowFolder(await folderOf(args), args.fileName);
      return (await fits(path)) ? places.nameBeside(args.directory, path) : null;
    },

    async findCompletedSafDownload(args) {
      const folder = await folderOf(args);
      let largest: { path: string; name: string; size: number } | null = null;
      for await (const file of filesBelow(folder, 1)) {
        // Empty and unfinished videos are passed over. Of the others the largest wins, and among
        // equals the one found first.
        if (mediaTypeOf(file.name)?.kind !== "video" || isUnfinishedName(file.name) || file.size < 1) continue;
        if (!largest || file.size > largest.size) largest = file;
      }
      if (!largest) return null;
      const placeOf = (path: string) => places.nameBeside(args.directory, path);
      return {
        uri: placeOf(largest.path),
        fileName: largest.name,
        sizeBytes: largest.size,
        subtitles: await readSubtitles(folder, largest.name, placeOf),
      };
    },

    async deleteSafTorrentDownload(args) {
      // Has to come before folderOf: a blank name would resolve to the granted folder, and all of
      // it would be deleted.
      if (!managedName.test(args.folderName)) throw new PlatformError("forbidden", "Not a managed download folder");
      const folder = await folderOf(args);
      // Measured first, as nothing is left to measure after the deletion.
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

/** What it finds there stays the user's own. */
async function makeDownloadFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  // Only an empty folder gets the mark, so one that already held files isn't taken for the
  // application's. On a later call the mark itself makes the folder non-empty, and nothing is
  // written again.
  if (!isManagedDownloadFolder(basename(folder)) || (await readdir(folder)).length > 0) return;
  // Some drives take no hidden files, but films
  await writeFile(join(folder, downloadMark), "").catch(() => {});
}

async function isFile(path: string): Promise<boolean> {
  // A link is no file here, even when it leads to one, and a failed look counts as no.
  return (await lstat(path).catch(() => null))?.isFile() === true;
}
