/*
 * Passes the core's messages over the link to the host, which runs the core itself.
 */
import { channelNames } from "../../shared/channel_names.ts";
import type { PagePeer } from "../../shared/channels/index.ts";
import { ConnectionLostError } from "../../shared/host_protocol/index.ts";
import type { CoreLibrary } from "../native_core.ts";
import type { HostLink } from "./host_link.ts";

/** The core runs in the host from the moment that the connection stands. */
export function createCoreLibrary(link: HostLink): CoreLibrary {
  const peer: PagePeer = link.peer;
  return {
    prepare: (post) => link.onCore(post),
    async start() {
      // Nothing is started here; the call only fails early when the connection has already gone.
      if (peer.closed) throw new ConnectionLostError();
    },
    send: (message) => peer.sendCore(message),
    async stop() {
      // With the connection closed nobody could answer, so stopping then succeeds without a call.
      if (!peer.closed) await peer.call(channelNames.application, "stopCore");
    },
  };
}
