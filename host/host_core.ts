import { isAbsolute, join } from "node:path";
import type { LineWatch } from "../src/shared/line_watch.ts";
import { createDesktopCast } from "./cast/airplay/desktop_cast.ts";
import type { ProducedVideos } from "./cast/video_producer/video_producer.ts";
import { forbidden, pathBelow } from "./channels/allowed_paths.ts";
import { createCastGateway } from "./core/cast_gateway/index.ts";
import { type CoreHandlers, createCore, type NativeCore } from "./core/core.ts";
import { createDownloads } from "./core/downloads/index.ts";
import { createEngine } from "./core/engine/index.ts";
import { createLinks } from "./core/links/index.ts";
import { createPictures } from "./core/pictures/index.ts";
import { createStore } from "./core/store/index.ts";
import { createTitles } from "./core/titles/index.ts";
import { createTorrents } from "./core/torrents/index.ts";
import { createUpdates } from "./core/updates/index.ts";
import type { Settings } from "./settings.ts";
import type { FilmsFirst } from "./web/films_first.ts";

export type { CoreLink, NativeCore } from "./core/core.ts";

export interface HostCoreOptions {
  readonly settings: Settings;
  readonly dataFolder: string;
  /** The one folder in which the page may have things kept. */
  readonly supportFolder: string;
  /** The real path behind one from the page. Refuses what the page may not use. */
  resolvePath(path: string): Promise<string>;
  /** The file behind the number of an open document; null when there is none. */
  pathOfHandle(handle: number): string | null;
  /** Films made for receivers; default: none. */
  readonly videos?: ProducedVideos;
  /** Default: one that never goes. */
  readonly line?: LineWatch;
  /** Default: there are none. */
  readonly films?: FilmsFirst;
  /** No receiver has asked for a film from here for long. */
  onCastExpiry?(): void;
  /** Of the application. */
  readonly versionCode: number;
  log(line: string): void;
}

/** The native core with all its jobs. */
export function createHostCore({
  settings,
  dataFolder,
  supportFolder,
  videos = { addressFor: async () => null, end: async () => {} },
  ...options
}: HostCoreOptions): NativeCore {
  const resolveFolder = (path: string) => {
    if (!isAbsolute(path) || pathBelow(supportFolder, path) === null) throw forbidden();
    return path;
  };
  const store = createStore(resolveFolder);
  const titles = createTitles(settings);
  const links = createLinks(settings);
  const updates = createUpdates(settings);
  const pictures = createPictures({ cacheFolder: join(dataFolder, "pictures") });
  const engine = createEngine({ ...settings, ...options, resolveFolder });
  const torrents = createTorrents({ peers: settings.torrentPeers, ...options });
  const downloads = createDownloads({ workRoot: join(supportFolder, "lumora_web_downloads"), ...options });
  const holdStream = torrents.hold;
  const castGateway = createCastGateway({ ...options, holdStream, onExpiry: options.onCastExpiry });
  const desktopCast = createDesktopCast({ ...options, videos, holdStream });
  const jobs = [castGateway, desktopCast, store, titles, links, updates, pictures, engine, torrents, downloads];

  const handlers: CoreHandlers = {
    ...store.handlers,
    ...titles.handlers,
    ...links.handlers,
    ...updates.handlers,
    ...pictures.handlers,
    ...engine.handlers,
    ...torrents.handlers,
    ...downloads.handlers,
    ...castGateway.handlers,
    ...desktopCast.handlers,
  };
  return createCore(handlers, async () => {
    await Promise.all(jobs.map((job) => job.close()));
  });
}
