import dgram, { type SocketOptions } from "node:dgram";
import { Readable } from "node:stream";
import { askOrigin, OriginConnections } from "../../../media/relay/origin_request.ts";
import { localNetwork, otherMachines, thisMachine } from "../../../web/blocked_addresses.ts";
import type { PeerScope } from "../messages.ts";

const limits = { responseMs: 60_000, stallMs: 60_000 };

/**
 * A torrent may name a service of this machine, or the user's router, as its tracker or web seed. Call it before the
 * library is loaded, which keeps the `fetch` that it finds then.
 */
export function guardRequests(scope: PeerScope): void {
  const forbidden = scope === "anywhere" ? thisMachine : otherMachines;
  const connections = new OriginConnections(forbidden);
  const distant = scope === "anywhere" ? new OriginConnections(localNetwork) : connections;
  /** In the local network a request is harmless when it can't carry an order. */
  const agentFor = (address: URL) =>
    (address.search === "" || address.pathname === "/announce" ? connections : distant).agentFor(address);

  globalThis.fetch = async (url, { headers, signal } = {}) => {
    const { response } = await askOrigin({
      url: String(url),
      method: "GET",
      headers: {},
      requestHeaders: headers as Record<string, string>,
      signal: signal ?? undefined,
      limits,
      connections: { agentFor },
    });
    const hasBody = response.statusCode !== 204 && response.statusCode !== 304;
    return new Response(hasBody ? (Readable.toWeb(response) as ReadableStream) : null, { status: response.statusCode });
  };
  const { createSocket } = dgram;
  Object.assign(dgram, {
    createSocket: (options: SocketOptions | SocketOptions["type"], listener?: () => void) =>
      createSocket(
        { ...(typeof options === "string" ? { type: options } : options), sendBlockList: forbidden },
        listener,
      ),
  });
}
