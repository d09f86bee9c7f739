import { channelNames } from "../../shared/channel_names.ts";
import { ConnectionLostError } from "../../shared/host_protocol/index.ts";
import type { CoreLibrary } from "../native_core.ts";
import type { HostLink } from "./host_link.ts";

/** The core runs in the host from the moment that the connection stands. */
export function createCoreLibrary(link: HostLink): CoreLibrary {
  return {
    prepare: (post) => link.onCore(post),
    async start() {
      if (link.peer.closed) throw new ConnectionLostError();
    },
    send: (message) => link.peer.sendCore(message),
    async stop() {
      if (!link.peer.closed) await link.peer.call(channelNames.application, "stopCore");
    },
  };
}
