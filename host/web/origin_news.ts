import { EventEmitter } from "node:events";
import type { IncomingMessage } from "node:http";

/** What this process's requests to other machines tell of the line. */
export const originNews = new EventEmitter<{
  /** `ip`: where the answer came from. */
  answered: [address: URL, ip: string];
  /** `isCut`: it didn't get beyond this machine or its network. */
  failed: [address: URL, isCut: boolean];
}>();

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
