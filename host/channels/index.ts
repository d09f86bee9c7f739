import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { ChannelPeer } from "../../src/shared/host_protocol/index.ts";
import { createResolvePath, forbidden } from "./allowed_paths.ts";
import type { ChannelOptions, ChannelTable } from "./channel_options.ts";
import { readDeviceFacts } from "./device_facts.ts";
import { openDirectories } from "./directories.ts";
import { createFileHandlers } from "./files.ts";
import { relayRequest } from "./http/relay_route.ts";
import { trustCertificate } from "./http/trusted_certificates.ts";
import { readLicences, readPackageFacts } from "./package_facts.ts";
import { createPreferenceHandlers } from "./preferences.ts";
import { StateFile } from "./state_file.ts";

export type { ChannelOptions, ChannelSettings } from "./channel_options.ts";

export interface ChannelRoute {
  readonly prefix: string;
  /** Answers false, having done nothing, when the address isn't its own. */
  handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean>;
}

export interface HostChannels {
  /** Answers this page's calls until the answered function is called. */
  attach(peer: ChannelPeer): () => void;
  readonly routes: readonly ChannelRoute[];
  close(): Promise<void>;
}

/** The host's side of the platform channels. */
export function createChannels(options: ChannelOptions): HostChannels {
  const { dataDir, settings, log } = options;
  const directories = openDirectories(options);
  const preferences = new StateFile(join(dataDir, "preferences.json"));
  const resolvePath = createResolvePath([...Object.values(directories.application), directories.downloads], () => {
    throw forbidden();
  });

  const table: ChannelTable = {
    [channelNames.application]: {
      facts: () => ({
        directories: directories.application,
        device: readDeviceFacts(settings),
        package: readPackageFacts(),
      }),
      licences: readLicences,
      trustCertificate,
      flushCore: () => options.flushCore?.(),
      exit: ({ status }: { status: number }) => options.onExit?.(status),
    },
    [channelNames.preferences]: createPreferenceHandlers(preferences, log),
    [channelNames.files]: createFileHandlers(resolvePath),
  };

  return {
    attach(peer) {
      const removals = Object.entries(table).map(([name, handlers]) => peer.handle(name, handlers));
      return () => {
        for (const remove of removals) remove();
      };
    },
    routes: [{ prefix: "/http/", handle: relayRequest }],
    async close() {
      await preferences.close();
    },
  };
}
