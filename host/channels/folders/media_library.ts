/*
 * Answers the player's calls about media in the user's folders: listing the library, finding
 * subtitles and saving one. Places turns names into paths and back, so entries carry names below a
 * grant instead of disk paths.
 */
import { lstat, mkdir } from "node:fs/promises";
import { basename, dirname, relative, sep } from "node:path";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import type { MediaLibraryCalls, MediaLibraryEntry } from "../../../src/shared/channels/player.ts";
import { checkBelow, pathOfOutsideName } from "../allowed_paths.ts";
import { filesBelow, readSubtitles } from "./folder_tree.ts";
import { isHiddenName, isUnfinishedName, mediaTypeOf } from "./media_names.ts";
import { saveNewFile } from "./new_file.ts";
import type { Places } from "./places.ts";

/** The media in the folders that the user approved for the library. */
export function createMediaLibraryHandlers(places: Places): Handlers<MediaLibraryCalls> {
  return {
    async queryMediaLibrary() {
      const found = new Map<string, MediaLibraryEntry>();
      for (const grant of places.list("media")) {
        // filesBelow yields the files of one folder in a row, so its name and path are worked out
        // once and kept until the folder changes.
        let folder = { path: "", uri: "", relativePath: "" };
        for await (const file of filesBelow(grant.path)) {
          const type = mediaTypeOf(file.name);
          // With both Films and Films/Series granted, a file comes up twice; the first grant names
          // it.
          if (!type || isHiddenName(file.name) || isUnfinishedName(file.name) || found.has(file.path)) continue;
          const path = dirname(file.path);
          if (path !== folder.path) {
            // For files directly in the grant, relative gives "", which the filter drops:
            // "Films/", or "Films/Series/" one level deeper.
            const folders = [basename(grant.path), ...relative(grant.path, path).split(sep)];
            const relativePath = `${folders.filter((name) => name !== "").join("/")}/`;
            folder = { path, uri: places.nameBeside(grant.uri, path), relativePath };
          }
          found.set(file.path, {
            uri: `${folder.uri}/${encodeURIComponent(file.name)}`,
            name: file.name,
            ...type,
            relativePath: folder.relativePath,
            modifiedMs: file.modifiedMs,
            sizeBytes: file.size,
            durationMs: 0,
          });
        }
      }
      return [...found.values()];
    },

    async discoverMediaSubtitles({ uri, name }) {
      const path = await places.resolve(uri);
      const status = await lstat(path).catch(() => null);
      if (!status) return [];
      // For a folder the caller's name tells which video is meant; for a file its own name counts.
      const [folder, video] = status.isDirectory() ? [path, name] : [dirname(path), basename(path)];
      return readSubtitles(folder, video, (found) => places.nameBeside(uri, found));
    },

    async saveSubtitleBesideMedia(args) {
      const folder = dirname(await places.resolve(args.mediaUri));
      const path = pathOfOutsideName(folder, args.fileName);
      // Comes before mkdir, so a refused path leaves no folders behind.
      await checkBelow(folder, path);
      await mkdir(dirname(path), { recursive: true });
      return saveNewFile(path, new TextEncoder().encode(args.content));
    },
  };
}
