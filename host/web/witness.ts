import { Resolver } from "node:dns/promises";
import { isIP, connect as openSocket, type Socket } from "node:net";
import { connect as openSecureSocket } from "node:tls";

/** A host that has answered before. */
export interface Witness {
  /** Its protocol, name and port. */
  readonly origin: URL;
  readonly ip: string;
}

const answerMs = 4000;

export function isSecure({ protocol }: URL): boolean {
  return protocol === "https:";
}

/** The host of an address as sockets take it. */
export function hostOf({ hostname }: URL): string {
  return hostname.replace(/^\[|\]$/g, "");
}

/**
 * Connects to the last IP, and to those that the name has now: this may be another network. Fails when none answers.
 * `isByName`: the last one doesn't count, unless it is all that the address names.
 */
export async function reach({ origin, ip }: Witness, isByName = false): Promise<void> {
  const limit = AbortSignal.timeout(answerMs);
  const name = hostOf(origin);
  // The system's own way blocks others who look up names
  const resolver = new Resolver({ timeout: answerMs, tries: 1 });
  const connectToFirst = async (found: Promise<string[]>) => connectTo(origin, (await found)[0]!, limit);
  const ways = isIP(name) ? [] : [resolver.resolve4(name), resolver.resolve6(name)].map(connectToFirst);
  if (!isByName || isIP(name)) ways.push(connectTo(origin, ip, limit));
  await Promise.any(ways).finally(() => resolver.cancel());
}

/** With https, the certificate has to be right. */
function connectTo(origin: URL, ip: string, limit: AbortSignal): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const name = hostOf(origin);
  const secure = isSecure(origin);
  const port = Number(origin.port) || (secure ? 443 : 80);
  const socket: Socket = secure
    ? openSecureSocket({ host: ip, port, ...(isIP(name) ? {} : { servername: name }) })
    : openSocket({ host: ip, port });
  const stop = () => reject(limit.reason);
  if (limit.aborted) stop();
  limit.addEventListener("abort", stop);
  socket.once(secure ? "secureConnect" : "connect", resolve);
  socket.on("error", reject);
  return promise.finally(() => {
    limit.removeEventListener("abort", stop);
    socket.destroy();
  });
}
