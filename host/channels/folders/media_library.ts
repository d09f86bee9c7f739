import { mkdir } from "node:fs/promises";
import { basename, dirname, relative, sep } from "node:path";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import type { MediaLibraryCalls, MediaLibraryEntry } from "../../../src/shared/channels/player.ts";
import { checkBelow, pathOfOutsideName } from "../allowed_paths.ts";
import { filesBelow, readSubtitlesBeside } from "./folder_tree.ts";
import type { GrantedPlaces } from "./granted_places.ts";
import { isUnfinishedName, mediaTypeOf } from "./media_names.ts";
import { saveNewFile } from "./new_file.ts";

/** The media in the folders that the user approved for the library. */
export function createMediaLibraryHandlers(places: GrantedPlaces): Handlers<MediaLibraryCalls> {
  return {
    async queryMediaLibrary() {
      const found = new Map<string, MediaLibraryEntry>();
      for (const grant of places.list("media")) {
        for await (const file of filesBelow(grant.path)) {
          const type = mediaTypeOf(file.name);
          if (!type || file.name.startsWith(".") || isUnfinishedName(file.name) || found.has(file.path)) continue;
          const folders = [basename(grant.path), ...relative(grant.path, dirname(file.path)).split(sep)];
          found.set(file.path, {
            uri: places.nameBelow(grant.uri, file.path),
            name: file.name,
            ...type,
            relativePath: `${folders.filter((folder) => folder !== "").join("/")}/`,
            modifiedMs: file.modifiedMs,
            sizeBytes: file.size,
            durationMs: 0,
          });
        }
      }
      return [...found.values()];
    },

    async discoverMediaSubtitles({ uri }) {
      return readSubtitlesBeside(await places.resolve(uri), (path) => places.nameBelow(uri, path));
    },

    async saveSubtitleBesideMedia(args) {
      const folder = dirname(await places.resolve(args.mediaUri));
      const path = pathOfOutsideName(folder, args.fileName);
      await checkBelow(folder, path);
      await mkdir(dirname(path), { recursive: true });
      return saveNewFile(path, new TextEncoder().encode(args.content));
    },
  };
}
