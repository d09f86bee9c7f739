import { channelNames } from "../shared/channel_names.ts";
import { ChannelPeer, ConnectionLostError, largestMessage, type PeerOptions } from "../shared/host_protocol/index.ts";
import { pageKey } from "./page_key.ts";

/** "replaced": another page took over. "lost": the host went away, or refused the page. "left": the user ended it. */
export type ConnectionEnd = "replaced" | "lost" | "left";

export interface HostConnection {
  readonly peer: ChannelPeer;
  /** Never fails. */
  readonly ended: Promise<ConnectionEnd>;
  /** The user leaves the application: what ends the connection from now on is no fault. */
  leave(): void;
  close(): void;
}

/** Connects this page to its host. Connecting takes the host over from a page that it serves. */
export function connectToHost(options: PeerOptions): Promise<HostConnection> {
  return new Promise((resolve, reject) => {
    const key = pageKey();
    // Says how to come in again.
    if (!key) return location.replace("/open");
    const address = new URL("/link", location.href);
    address.protocol = address.protocol === "https:" ? "wss:" : "ws:";
    const socket = new WebSocket(address, key);
    socket.binaryType = "arraybuffer";
    const peer = new ChannelPeer({ send: (data) => socket.send(data) }, { ...options, largestMessage });
    const ended = Promise.withResolvers<ConnectionEnd>();
    socket.onopen = () => {
      addEventListener("unhandledrejection", forgiveLostCalls);
      peer.listen(channelNames.page, { data: () => ended.resolve("replaced") });
      resolve({ peer, ended: ended.promise, leave: () => ended.resolve("left"), close: () => socket.close() });
    };
    socket.onmessage = ({ data }) => peer.receive(typeof data === "string" ? data : new Uint8Array(data));
    socket.onclose = () => {
      peer.close();
      ended.resolve("lost");
      reject(new Error("Lumora's host does not answer"));
    };
  });
}

/** Calls that nobody waits for fail with the connection, whose end has a screen of its own. */
function forgiveLostCalls(event: PromiseRejectionEvent): void {
  if (event.reason instanceof ConnectionLostError) event.preventDefault();
}

/** Known before there is a host to ask. */
export const browserLocale = (): string => navigator.language;

/**
 * Opens the application anew. False when its host doesn't answer: the browser would only show an error of its own. A
 * refusal says what to do.
 */
export async function reopenPage(): Promise<boolean> {
  const isThere = await fetch("/icon.svg", { cache: "no-store" }).then(
    () => true,
    () => false,
  );
  if (isThere) location.reload();
  return isThere;
}
