/*
 * Builds the services behind the platform channels once for the host and connects them to each
 * page that attaches. Stored grants are read first, then the directories are opened, and both go
 * into one Places object that the file, folder, player and update handlers share. Most handlers
 * sit in a common table; those for the application and push channels are completed per page,
 * because they need that page's peer or its stopCore. The result also gives other parts of the
 * host access to paths, lent files and folders.
 */
import { join } from "node:path";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { Handlers, HostContracts, HostPeer } from "../../src/shared/channels/index.ts";
import type { PlayerHostCalls } from "../../src/shared/channels/player.ts";
import { steadyLine } from "../../src/shared/line_watch.ts";
import { StateFile } from "../storage/state_file.ts";
import { createAdHandlers } from "./ads/ad_service.ts";
import type { ResolvePath } from "./allowed_paths.ts";
import type { ChannelOptions } from "./channel_options.ts";
import { readDeviceFacts } from "./device_facts.ts";
import { openDirectories } from "./directories.ts";
import { attachDiscoverySockets } from "./discovery_sockets.ts";
import { createFileHandlers, withFileErrors } from "./files.ts";
import { createDiskHandlers } from "./folders/disk_space.ts";
import { createDownloadDocumentHandlers } from "./folders/download_documents.ts";
import { createFolderChooserHandlers } from "./folders/folder_chooser.ts";
import { createMediaLibraryHandlers } from "./folders/media_library.ts";
import { Places, readGrants } from "./folders/places.ts";
import { trustExtraCertificate } from "./http/trusted_certificates.ts";
import { readLicences } from "./licences.ts";
import { readPackageFacts } from "./package_facts.ts";
import { createPreferenceHandlers } from "./preferences.ts";
import { PushInbox } from "./push_inbox.ts";
import { createRendererHandlers } from "./renderer_select.ts";
import { createAppUpdateHandlers } from "./update/app_update.ts";

export type { ChannelOptions, ChannelSettings } from "./channel_options.ts";

/** Handlers by channel name; these services answer for themselves. */
type ChannelTable = {
  /**
   * Each channel that isn't excluded must have its handlers here, so a new contract without them
   * doesn't compile.
   */
  readonly [N in Exclude<
    keyof HostContracts,
    | typeof channelNames.browser
    | typeof channelNames.cast
    | typeof channelNames.discoverySockets
    | typeof channelNames.media
    | typeof channelNames.settings
  >]: Handlers<HostContracts[N]>;
};

/**
 * In characters; limits what a single fault can add to the log.
 */
const longestFault = 1000;

/** Files that other parts of the host may read, by number. */
export type LentFiles = Pick<Places, "lend" | "takeBack">;

export interface HostChannels {
  /** Answers this page's calls until the answered function is called. */
  attach(peer: HostPeer, stopCore: () => void): () => void;
  /** The real path behind one from the page, "content://" names included. Refuses what the page may not use. */
  resolvePath(path: string): Promise<string>;
  /** Whether a real path is one that the page may have read. */
  mayRead(path: string): Promise<boolean>;
  /** The folder behind the "fd" of a download target, or a lent file; null for a number that stands for none. */
  pathOfHandle(handle: number): string | null;
  /**
   * The same object that pathOfHandle asks, so a number lent here is found there until it is taken
   * back.
   */
  readonly lentFiles: LentFiles;
  /** The application's own folder for what it keeps. */
  readonly supportFolder: string;
  readonly cacheFolder: string;
  close(): Promise<void>;
}

/** The host's side of the platform channels. */
export function createChannels(options: ChannelOptions): HostChannels {
  const { dataDir, settings, log, line = steadyLine } = options;
  // Changes the default certificates of the whole process, so it comes before the services are
  // created.
  trustExtraCertificate();
  const preferences = new StateFile(join(dataDir, "preferences.json"));
  const grants = new StateFile(join(dataDir, "granted_places.json"));
  // Only the state at the start: Places replaces its list with every change, and this array stays
  // as it was.
  const granted = readGrants(grants, log);
  const directories = openDirectories(options, granted);
  // The page may use these without any grant. Places looks through them before the granted ones.
  const ownFolders = [...Object.values(directories.application), directories.downloads];
  const places = new Places(grants, granted, ownFolders);
  const resolvePath: ResolvePath = (path, use) => places.resolve(path, use);
  const push = new PushInbox(options);

  // Counts attached pages and never goes down. After a reload it is 2, so isFirstPage is true for
  // the very first page only.
  let pages = 0;
  const application: Omit<ChannelTable[typeof channelNames.application], "stopCore"> = {
    facts: () => ({
      directories: directories.application,
      device: readDeviceFacts(settings),
      package: readPackageFacts(),
      isFirstPage: pages === 1,
    }),
    licences: readLicences,
    noteEngineFault({ text }) {
      // The text comes from the page and might not be a string; String() keeps slice from failing.
      log(`Engine script: ${String(text).slice(0, longestFault)}`);
      return null;
    },
    // Without onExit the call has no effect.
    exit: ({ status }) => options.onExit?.(status),
  };
  // Shared by all pages, so whatever state these handlers hold outlives a single page.
  const table: Omit<ChannelTable, typeof channelNames.application | typeof channelNames.push> = {
    [channelNames.preferences]: createPreferenceHandlers(preferences, log),
    [channelNames.files]: createFileHandlers(resolvePath),
    [channelNames.folders]: withFileErrors(createFolderChooserHandlers(places, options)),
    [channelNames.line]: {
      isGone: ({ address }) => line.isGone(address),
      back: (_, signal) => line.back(signal),
    },
    [channelNames.player]: withFileErrors<PlayerHostCalls>({
      ...createDiskHandlers(places, { downloads: directories.downloads, cache: directories.application.cache }),
      ...createDownloadDocumentHandlers(places),
      ...createMediaLibraryHandlers(places),
    }),
    [channelNames.nativeUtilities]: {
      isTelevision: () => settings.deviceKind === "tv",
      // Receivers are served by the host, which needs no page for it.
      backgroundTaskForCast: () => true,
    },
    [channelNames.ads]: createAdHandlers(settings.ads),
    [channelNames.appUpdate]: createAppUpdateHandlers(options, resolvePath),
    [channelNames.rendererSelect]: createRendererHandlers(options),
  };

  return {
    attach(peer, stopCore) {
      pages++;
      const all: ChannelTable = {
        ...table,
        [channelNames.application]: { ...application, stopCore },
        [channelNames.push]: push.handlersFor(peer),
      };
      // Answers with the function that takes the handler away again.
      const handle = <N extends keyof ChannelTable>(name: N) => peer.handle(name, all[name]);
      const removals = (Object.keys(all) as (keyof ChannelTable)[]).map(handle);
      // Discovery sockets answer for themselves and aren't in the table, but have to go together
      // with the page's handlers.
      removals.push(attachDiscoverySockets(peer));
      return () => {
        // Ends only this page's handlers; the services and their files stay open until close().
        for (const remove of removals) remove();
      };
    },
    supportFolder: directories.application.support,
    cacheFolder: directories.application.cache,
    // Passes no options, so callers outside the channels get the default rules for links and
    // roots.
    resolvePath: (path) => resolvePath(path),
    // False both for a path that is refused and for one that can't be checked, so this doesn't
    // reject.
    mayRead: (path) => places.includes(path),
    pathOfHandle: (handle) => places.pathOf(handle),
    lentFiles: places,
    async close() {
      await push.close();
      // Both files belong to this function, which created them, so they are closed here and not by
      // the handlers that use them.
      await Promise.all([preferences.close(), grants.close()]);
    },
  };
}
