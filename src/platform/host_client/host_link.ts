import type { ChannelPeer, CoreFrame } from "../../shared/host_protocol/index.ts";

/** The application's end of the connection to the host. */
export interface HostLink {
  readonly peer: ChannelPeer;
  /** Where core messages from the host go; the last listener gets them all. */
  onCore(listener: (frame: CoreFrame) => void): void;
}
