import type { ReadonlySignal } from "@preact/signals";
import { ChannelPeer, ConnectionLostError, largestMessage, type PeerOptions } from "../shared/host_protocol/index.ts";
import { pageKey } from "./page_key.ts";
import { SteadyLink } from "./steady_link.ts";

/** "replaced": another page took over. "lost": the host refused the page. "left": the user ended it. */
export type ConnectionEnd = "replaced" | "lost" | "left";

export interface HostConnection {
  readonly peer: ChannelPeer;
  /** Whether the host has not answered for some seconds. The connection goes on by itself once it does. */
  readonly isSilent: ReadonlySignal<boolean>;
  /** Never fails. */
  readonly ended: Promise<ConnectionEnd>;
  /** The user leaves the application: what ends the connection from now on is no fault. */
  leave(): void;
}

/** Connects this page to its host. Connecting takes the host over from a page that it serves. */
export async function connectToHost(options: PeerOptions): Promise<HostConnection> {
  const key = pageKey();
  if (!key) {
    // Says how to come in again.
    location.replace("/open");
    return new Promise(() => {});
  }
  const address = new URL("/link", location.href);
  address.protocol = address.protocol === "https:" ? "wss:" : "ws:";
  const link = new SteadyLink(address, key, (message) => peer.receive(message));
  const peer: ChannelPeer = new ChannelPeer(link, { ...options, largestMessage });
  await link.opened;
  addEventListener("unhandledrejection", forgiveLostCalls);
  const ended = Promise.withResolvers<ConnectionEnd>();
  void link.ended.then(async (end) => {
    peer.close();
    // A host that was started anew, or has waited for too long, serves this page again from its start
    if (end === "replaced" || !(await reopenPage())) ended.resolve(end === "replaced" ? end : "lost");
  });
  return {
    peer,
    isSilent: link.isSilent,
    ended: ended.promise,
    leave() {
      link.leave();
      ended.resolve("left");
    },
  };
}

/** Calls that nobody waits for fail with the connection, whose end has a screen of its own. */
function forgiveLostCalls(event: PromiseRejectionEvent): void {
  if (event.reason instanceof ConnectionLostError) event.preventDefault();
}

/** Whether the host runs on the device that shows this page. */
export const isHostHere = (): boolean => /^(localhost|127\..*|\[::1\])$/.test(location.hostname);

/** Known before there is a host to ask. */
export const browserLocale = (): string => navigator.language;

const lastWords = new Set<() => void>();

/** Called before this page is loaded anew by itself. */
export function beforeReload(listener: () => void): void {
  lastWords.add(listener);
}

/**
 * Opens the application anew. False when its host doesn't answer: the browser would only show an error of its own. A
 * refusal says what to do.
 */
export async function reopenPage(): Promise<boolean> {
  const isThere = await fetch("/icon.svg", { cache: "no-store" }).then(
    () => true,
    () => false,
  );
  if (!isThere) return false;
  for (const listener of lastWords) listener();
  location.reload();
  return true;
}
