/*
 * Serves the page's folder chooser: it lists folders, grants what was picked, opens single files
 * and saves new ones. Paths to be shown, granted, opened or saved into pass check, which wants
 * them below one of the starts with no hidden folder or link in between. Names of places granted
 * earlier are resolved by places instead. Without a usable path, browse shows the starts
 * themselves.
 */
import { readdir, readFile, realpath } from "node:fs/promises";
import { homedir, userInfo } from "node:os";
import { basename, dirname, join, sep } from "node:path";
import type { FolderCalls } from "../../../src/shared/channels/folders.ts";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import { checkBelow, forbidden, pathBelow, pathOfOutsideName } from "../allowed_paths.ts";
import type { ChannelOptions } from "../channel_options.ts";
import { readSubtitles } from "./folder_tree.ts";
import { isHiddenName, isTorrentName, mediaTypeOf } from "./media_names.ts";
import { saveNewFile } from "./new_file.ts";
import type { Places } from "./places.ts";

/** A .torrent file is read whole up to this length, in bytes. */
const largestTorrent = 32 * 1024 * 1024;

/** Lets the user look for folders and files, and grants what was chosen. Hidden folders are never shown. */
export function createFolderChooserHandlers(
  places: Places,
  { dataDir, settings }: ChannelOptions,
): Handlers<FolderCalls> {
  // Looked up anew for each call, as drives come and go. Folders that don't exist fall out, and
  // two names of one real folder count once.
  const starts = async () => {
    const folders = settings.userFolders ?? [homedir(), ...(await connectedDrives())];
    const real = await Promise.all(folders.map((folder) => realpath(folder).catch(() => null)));
    return [...new Set(real.filter((folder) => folder !== null))];
  };
  const check = async (path: string) => {
    const start = (await starts()).find((folder) => pathBelow(folder, path) !== null);
    if (start === undefined) throw forbidden();
    // Only the part below the start is looked at, so a start may itself lie in a hidden folder.
    if (pathBelow(start, path)!.split(sep).some(isHiddenName)) throw forbidden();
    await checkBelow(start, path);
    return start;
  };
  /** The home folder as a whole holds keys and passwords, and the application's own folder the host's secret. */
  const isTooWide = async (path: string) => {
    // With /home/a as home, both / and /home/a are too wide, but /home/a/Videos isn't. For the
    // application's folder both directions count: what contains it and what lies in it.
    const own = await realpath(dataDir);
    return (
      pathBelow(path, await realpath(homedir())) !== null ||
      pathBelow(path, own) !== null ||
      pathBelow(own, path) !== null
    );
  };

  /** `orAbove`: else the nearest folder above it that opens, or null. */
  const open = async (path: string, orAbove: boolean) => {
    try {
      const start = await check(path);
      // Climbs one folder at a time, from /media/x/a/b to /media/x/a and so on. A missing folder
      // passes check and fails only here, when it is read.
      for (let folder = path; ; folder = dirname(folder)) {
        const entries = await readdir(folder, { withFileTypes: true }).catch((error: unknown) => {
          // The start is the last folder to try; climbing on would leave what the user may see.
          if (!orAbove || folder === start) throw error;
          return null;
        });
        if (entries) return { folder, start, entries };
      }
    } catch (error) {
      // A refused path gives null as well, and browse then falls back to the starts.
      if (orAbove) return null;
      throw error;
    }
  };

  return {
    async browse({ path: wanted, show, orAbove }) {
      // The page may pass a place that it got earlier. One that doesn't resolve any more counts as
      // no path.
      const path = wanted?.startsWith("content://") ? await places.resolve(wanted).catch(() => null) : wanted;
      const opened = path === null ? null : await open(path, orAbove);
      if (opened === null) {
        // The root of a drive has no last part, so C:\ is shown by its whole path.
        const entries = (await starts()).map((place) => ({
          path: place,
          name: basename(place) || place,
          isFolder: true,
        }));
        return { path: null, parent: null, canChoose: false, entries };
      }
      const { folder, start } = opened;
      const isWanted = (name: string) => isTorrentName(name) || (show === "media" && mediaTypeOf(name) !== null);
      // Links are neither folders nor files here and don't appear. Folders come first, then names
      // in the order of the language.
      const entries = opened.entries
        .filter((entry) => !isHiddenName(entry.name))
        .filter((entry) => entry.isDirectory() || (show !== "folders" && entry.isFile() && isWanted(entry.name)))
        .map((entry) => ({ path: join(folder, entry.name), name: entry.name, isFolder: entry.isDirectory() }))
        .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name));
      return {
        path: folder,
        parent: folder === start ? null : dirname(folder),
        canChoose: !(await isTooWide(folder)),
        entries,
      };
    },

    async grant({ path, use }) {
      await check(path);
      if (use !== "file" && (await isTooWide(path))) throw forbidden();
      return places.add(path, use);
    },

    granted: ({ use }) => places.list(use).map(({ path }) => path),

    locate: ({ uri }) => places.resolve(uri),

    async revoke({ path, use }) {
      await places.remove(path, use);
    },

    async open({ path }) {
      await check(path);
      // Only the chosen file is granted. The subtitles beside it are answered with their plain
      // paths.
      const uri = await places.add(path, "file");
      if (!isTorrentName(path)) {
        return {
          uri,
          name: basename(path),
          subtitles: await readSubtitles(dirname(path), basename(path), (other) => other),
        };
      }
      const bytes = await readFile(path);
      if (bytes.length > largestTorrent) throw new PlatformError("too_large", "This is too long for a torrent file");
      return { uri, name: basename(path), bytes: new Uint8Array(bytes) };
    },

    async save({ folder, name, bytes }) {
      await check(folder);
      // Slashes become underscores, so a/b.srt is saved as a_b.srt in this folder and not in a
      // subfolder.
      const path = pathOfOutsideName(folder, name.replace(/[/\\]/g, "_"));
      // The check above covered the folder alone, and the name may belong to a link that is
      // already there.
      await checkBelow(folder, path);
      return saveNewFile(path, bytes);
    },
  };
}

/** Some of them may not exist. */
async function connectedDrives(): Promise<string[]> {
  // C comes first, A and B last. Letters without a drive fall out later, when their real path is
  // asked for.
  if (process.platform === "win32") return [..."CDEFGHIJKLMNOPQRSTUVWXYZAB"].map((letter) => `${letter}:\\`);
  const parents =
    process.platform === "darwin" ? ["/Volumes"] : [`/run/media/${userInfo().username}`, "/media", "/mnt"];
  // Each folder directly below a parent counts as a drive; a parent that can't be read adds none.
  const drives = await Promise.all(
    parents.map(async (parent) =>
      (await readdir(parent, { withFileTypes: true }).catch(() => []))
        .filter((entry) => entry.isDirectory())
        .map((entry) => join(parent, entry.name)),
    ),
  );
  return drives.flat();
}
