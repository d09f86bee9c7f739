import { ChannelPeer, largestMessage, type PeerOptions } from "../../shared/host_protocol/index.ts";

/** "replaced": another page took over. "lost": the host went away, or refused the page. */
export type ConnectionEnd = "replaced" | "lost";

export interface HostConnection {
  readonly peer: ChannelPeer;
  /** Never fails. */
  readonly ended: Promise<ConnectionEnd>;
  close(): void;
}

/** Connects this page to its host. Connecting takes the host over from a page that it serves. */
export function connectToHost(options: PeerOptions): Promise<HostConnection> {
  return new Promise((resolve, reject) => {
    const address = new URL("/link", location.href);
    address.protocol = address.protocol === "https:" ? "wss:" : "ws:";
    const socket = new WebSocket(address);
    socket.binaryType = "arraybuffer";
    const peer = new ChannelPeer({ send: (data) => socket.send(data) }, { ...options, largestMessage });
    const ended = Promise.withResolvers<ConnectionEnd>();
    socket.onopen = () => {
      peer.listen("host/page", { data: () => ended.resolve("replaced") });
      resolve({ peer, ended: ended.promise, close: () => socket.close() });
    };
    socket.onmessage = ({ data }) => peer.receive(typeof data === "string" ? data : new Uint8Array(data));
    socket.onclose = () => {
      peer.close();
      ended.resolve("lost");
      reject(new Error("Lumora's host does not answer"));
    };
  });
}
