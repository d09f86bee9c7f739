import { mkdirSync, realpathSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { pathBelow } from "./allowed_paths.ts";
import type { ChannelOptions } from "./channel_options.ts";
import { usualDownloadFolder } from "./download_folder.ts";
import type { Grant } from "./folders/places.ts";

/** Creates the application's folders and gives their real paths. */
export function openDirectories({ dataDir, settings }: ChannelOptions, grants: readonly Grant[]) {
  const open = (path: string) => {
    mkdirSync(path, { recursive: true });
    return realpathSync(path);
  };
  return {
    application: {
      support: open(join(dataDir, "support")),
      documents: open(join(dataDir, "documents")),
      cache: open(join(dataDir, "cache")),
      temporary: open(join(dataDir, "temporary")),
    },
    downloads: settings.downloadFolder ? namedDownloadFolder(settings.downloadFolder, grants) : usualDownloadFolder(),
  };
}

/** It may be missing, as when its drive is unplugged. */
function namedDownloadFolder(name: string, grants: readonly Grant[]): string {
  const path = resolve(name);
  const real = realPathOf(path);
  // With downloads in it, it lies elsewhere than on the disk on which it would be made
  if (grants.some((grant) => grant.use === "written" && pathBelow(real, grant.path) !== null)) return real;
  try {
    mkdirSync(path, { recursive: true });
  } catch {
    // Whoever wants to download something is told
  }
  return realPathOf(path);
}

/** Also of what isn't there. */
function realPathOf(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    return dirname(path) === path ? path : join(realPathOf(dirname(path)), basename(path));
  }
}
