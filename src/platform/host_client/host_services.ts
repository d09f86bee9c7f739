/*
 * Puts together the services that work through the link to the host. The facts are awaited, so the
 * services exist only once the host has answered, and a failure there fails the whole creation.
 * The preferences are made once and shared with the media volume, which stores its value in them.
 */
import type { Platform } from "../platform.ts";
import { createCoreLibrary } from "./core_library.ts";
import { readFacts } from "./facts.ts";
import { createFileService } from "./files.ts";
import type { HostLink } from "./host_link.ts";
import { createHttpClient, type HttpTransport } from "./http_client.ts";
import { createLine } from "./line.ts";
import { createLocalChannels, type LocalChannels } from "./local_channels.ts";
import { createMediaVolume } from "./media_volume.ts";
import { createPreferences } from "./preferences.ts";

export type HostServices = LocalChannels &
  Pick<
    Platform,
    | "core"
    | "preferences"
    | "directories"
    | "files"
    | "createHttpClient"
    | "line"
    | "device"
    | "package"
    | "isFirstPage"
    | "mediaVolume"
    | "channel"
    | "events"
  >;

/** The part of the platform that needs a host and no browser. */
export async function createHostServices(link: HostLink, transport: HttpTransport): Promise<HostServices> {
  const { peer } = link;
  const preferences = createPreferences(peer);
  return {
    ...(await readFacts(peer)),
    ...createLocalChannels(peer),
    core: createCoreLibrary(link),
    preferences,
    files: createFileService(peer),
    mediaVolume: createMediaVolume(preferences),
    line: createLine(peer),
    // Each call makes a separate client, but they all send through the one transport given here.
    createHttpClient: () => createHttpClient(transport),
  };
}
