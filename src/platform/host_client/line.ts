import { channelNames } from "../../shared/channel_names.ts";
import type { PagePeer } from "../../shared/channels/index.ts";
import type { LineWatch } from "../../shared/line_watch.ts";

/** The host knows the line; a page in a browser elsewhere has another one. */
export function createLineWatch(peer: PagePeer): LineWatch {
  return {
    // Without a host there is nothing to wait for
    isGone: (address = null) => peer.call(channelNames.line, "isGone", { address }).catch(() => false),
    back: (signal) => peer.call(channelNames.line, "back", null, signal),
  };
}
