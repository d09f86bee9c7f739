import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { channelNames } from "../src/shared/channel_names.ts";
import type { HostPeer } from "../src/shared/channels/index.ts";
import { errorText } from "../src/shared/log.ts";
import { createBrowserService } from "./browser/index.ts";
import { createCastSenders } from "./cast/index.ts";
import { relayRequest } from "./channels/http/relay_route.ts";
import { createChannels } from "./channels/index.ts";
import { attachMediaChannel } from "./channels/media.ts";
import { readPackageFacts } from "./channels/package_facts.ts";
import { createHostCore } from "./host_core.ts";
import { FilmStills } from "./media/film_stills.ts";
import { createMediaService } from "./media/index.ts";
import { isOwnAddress } from "./server/doors.ts";
import { removeOpeningPage } from "./server/opening_page.ts";
import { Routes } from "./server/routes.ts";
import { secretOf } from "./server/secret.ts";
import { type Served, startServer } from "./server/server.ts";
import {
  defaultDataFolder,
  readSettings,
  type Settings,
  settingsForPage,
  settingsOfEnvironment,
  settingsOfFile,
} from "./settings.ts";
import { removeUnfinished, takeDataFolder } from "./storage/data_folder.ts";
import { FilmsFirst } from "./web/films_first.ts";
import { Line } from "./web/line.ts";

export interface HostOptions {
  readonly dataFolder: string;
  /** 0 takes any free port. */
  readonly port: number;
  readonly settings: Settings;
  log(line: string): void;
  /** The viewer ended the application on this machine. */
  onExit?(status: number): void;
}

export interface Host {
  readonly origin: string;
  /** Opens the application and lets the browser in for good. Keep it secret. */
  readonly address: string;
  /** Ends when everything is written down. */
  close(): Promise<void>;
}

export async function startHost(options: HostOptions): Promise<Host> {
  const { dataFolder, port, settings, log } = options;
  const folder = takeDataFolder(dataFolder);
  const parts: { close(): unknown }[] = [{ close: folder.release }];
  const close = async () => {
    while (parts.length > 0) await parts.pop()!.close();
  };
  try {
    await removeUnfinished(dataFolder).catch((error) => log(`Some unfinished files stay: ${errorText(error)}`));
    const secret = await secretOf(dataFolder);
    const pageFolder = join(import.meta.dirname, "..", "dist");
    const onLetIn = () => removeOpeningPage(server.port);
    const server = await startServer(
      { port, listenAddress: settings.listenAddress, secret, pageFolder, log, onLetIn },
      () => serveParts(options, (part) => parts.push(part)),
    );
    parts.push({ close: onLetIn }, server);
    folder.announce(server.origin);
    return { origin: server.origin, address: `${server.origin}/open?key=${secret}`, close };
  } catch (error) {
    await close();
    throw error;
  }
}

/** Builds what the page talks to. Parts are closed in the opposite order. */
function serveParts(options: HostOptions, add: (part: { close(): unknown }) => void): Served {
  const { dataFolder, settings, log } = options;
  const line = new Line(log);
  add(line);
  const films = new FilmsFirst(line);
  add(films);
  const channels = createChannels({
    line,
    dataDir: dataFolder,
    settings,
    log,
    onExit(status) {
      // Others in the network may still want to use a host that is open to them.
      if (isOwnAddress(settings.listenAddress)) options.onExit?.(status);
    },
  });
  add(channels);
  const { supportFolder, resolvePath, pathOfHandle, lentFiles } = channels;
  const castSenders = createCastSenders({ lentFiles, resolvePath, log });
  add(castSenders);
  const { versionCode } = readPackageFacts();
  const { videos } = castSenders;
  const core = createHostCore({
    line,
    films,
    settings,
    dataFolder,
    supportFolder,
    resolvePath,
    pathOfHandle,
    videos,
    onCastExpiry: castSenders.letSleep,
    versionCode,
    log,
  });
  add(core);
  const media = createMediaService({ allowFile: channels.mayRead, torrentPeers: settings.torrentPeers, log });
  add(media);
  // What the settings count and clear as the players' cache
  const stills = new FilmStills(join(channels.cacheFolder, "player_media_cache", "stills"));
  add(stills);
  const browser = createBrowserService({
    browserPath: settings.browserPath,
    profileFolder: join(dataFolder, "unseen_browser"),
    log,
  });
  add(browser);

  const routes = new Routes();
  routes.mount("/media/", (request, response) => media.handle(request, response));
  routes.mount("/http/", relayRequest);
  return {
    routes,
    beginPage(peer: HostPeer) {
      const link = core.connect((frame) => peer.sendCore(frame));
      peer.handle(channelNames.settings, { get: () => settingsForPage(settings) });
      const detach = channels.attach(peer, () => link.close());
      const detachBrowser = browser.attach(peer);
      const detachCast = castSenders.attach(peer);
      const detachMedia = attachMediaChannel(peer, media, { stills, films }, channels.resolvePath);
      return {
        receiveCore: (frame) => link.receive(frame),
        close() {
          detach();
          detachMedia();
          detachBrowser();
          detachCast();
          link.close();
        },
      };
    },
  };
}

/**
 * Closes the host when the process is asked to end, or its parent is gone. A second signal ends it at once. The answered
 * function ends the process in the same way.
 */
export function closeOnSignals(close: () => Promise<void>): (status: number) => void {
  let isEnding = false;
  const end = (status: number) => {
    if (isEnding) return;
    isEnding = true;
    close().then(() => process.exit(status), failAndExit);
  };
  for (const event of ["disconnect", "SIGINT", "SIGTERM", "SIGHUP"]) process.once(event, () => end(0));
  // The parent went while this process was starting.
  if (process.connected === false) end(0);
  return end;
}

function failAndExit(error: unknown): void {
  console.error(error);
  process.exit(1);
}

// As a process of its own it prints one line of JSON when it is ready.
if (import.meta.main) {
  const { values } = parseArgs({ options: { port: { type: "string" }, data: { type: "string" } } });
  const dataFolder = resolve(values.data ?? defaultDataFolder());
  const log = (line: string) => console.error(line);
  const settings = readSettings(settingsOfEnvironment(), settingsOfFile(dataFolder, log));
  const onExit = (status: number) => end(status);
  const host = await startHost({ dataFolder, port: Number(values.port ?? 0), settings, log, onExit });
  const end = closeOnSignals(host.close);
  console.log(JSON.stringify({ origin: host.origin, address: host.address }));
}
