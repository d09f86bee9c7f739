import { mkdirSync, realpathSync } from "node:fs";
import { join } from "node:path";
import type { ChannelOptions } from "./channel_options.ts";
import { usualDownloadFolder } from "./download_folder.ts";

/** Creates the application's folders and gives their real paths. */
export function openDirectories({ dataDir, settings }: ChannelOptions) {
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
    downloads: settings.downloadFolder ? open(settings.downloadFolder) : usualDownloadFolder(),
  };
}
