import { subscribe } from "node:diagnostics_channel";
import { EventEmitter } from "node:events";
import type { IncomingMessage } from "node:http";
import type { Socket } from "node:net";

/** What this process's requests to other machines tell of the line. */
export const originNews = new EventEmitter<{
  /** `ip`: where the answer came from. */
  answered: [address: URL, ip: string];
  /** `isCut`: it didn't get beyond this machine or its network. */
  failed: [address: URL, isCut: boolean];
  /** This machine serves something there that comes from outside, such as a torrent. */
  passedOn: [address: URL];
}>();

/** Where `fetch` was connected to, by host: its answers don't say it. */
const fetchedFrom = new Map<string, string>();
subscribe("undici:client:connected", (message) => {
  const { connectParams, socket } = message as { connectParams: { host: string }; socket: Socket };
  if (socket.remoteAddress) fetchedFrom.set(connectParams.host, socket.remoteAddress);
});

export function tellFetched(address: URL): void {
  const ip = fetchedFrom.get(address.host);
  if (ip) originNews.emit("answered", address, ip);
}

/** Of the address that was asked, not of one that it led to: the login page of a network may lie anywhere. */
export function tellAnswer(address: URL, { socket }: IncomingMessage): void {
  if (socket.remoteAddress) originNews.emit("answered", address, socket.remoteAddress);
}

export function tellFailure(address: URL, error: Error): void {
  if (error.name === "AbortError") return;
  // One for each address of a name
  const errors: NodeJS.ErrnoException[] = error instanceof AggregateError ? error.errors : [error];
  const isCut = errors.every(({ code }) => /^(ENETUNREACH|ENETDOWN|EAI_AGAIN)$/.test(code ?? ""));
  originNews.emit("failed", address, isCut);
}
