import { computed, signal } from "@preact/signals";
import { channelNames } from "../../shared/channel_names.ts";
import type { PagePeer } from "../../shared/channels/index.ts";
import type { Line } from "../line.ts";

/** The host's line: the browser may be on another machine, and has another one then. */
export function createLine(peer: PagePeer): Line {
  const waiting = signal(0);
  return {
    isAwaited: computed(() => waiting.value > 0),
    // Without a host there is nothing to wait for
    isGone: (address = null) => peer.call(channelNames.line, "isGone", { address }).catch(() => false),
    async back(signal) {
      waiting.value++;
      await peer.call(channelNames.line, "back", null, signal).finally(() => waiting.value--);
    },
  };
}
