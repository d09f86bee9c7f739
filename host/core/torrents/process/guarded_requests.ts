/*
 * Replaces the global `fetch` and `dgram.createSocket`, so that what calls them later is bound to
 * one scope of allowed peers. HTTP requests go through `askOrigin` with guarded connections, and
 * UDP sockets get a block list for sending.
 */
import dgram, { type SocketOptions } from "node:dgram";
import { Readable } from "node:stream";
import { forbiddenTo, GuardedConnections, type PeerScope } from "../../../media/relay/guarded_connections.ts";
import { askOrigin } from "../../../media/relay/origin_request.ts";

const limits = { responseMs: 60_000, stallMs: 60_000 };

/** For trackers and web seeds. Call it before the library is loaded, which keeps the `fetch` that it finds then. */
export function guardRequests(scope: PeerScope): void {
  const connections = new GuardedConnections(scope);
  globalThis.fetch = async (url, { headers, signal } = {}) => {
    const { response } = await askOrigin({
      url: String(url),
      method: "GET",
      headers: {},
      requestHeaders: headers as Record<string, string>,
      signal: signal ?? undefined,
      limits,
      connections,
    });
    // The `Response` constructor throws when it gets a body with status 204 or 304.
    const hasBody = response.statusCode !== 204 && response.statusCode !== 304;
    return new Response(hasBody ? (Readable.toWeb(response) as ReadableStream) : null, { status: response.statusCode });
  };
  // Kept from before the replacement, which would otherwise call itself without end.
  const { createSocket } = dgram;
  Object.assign(dgram, {
    createSocket: (options: SocketOptions | SocketOptions["type"], listener?: () => void) =>
      createSocket(
        { ...(typeof options === "string" ? { type: options } : options), sendBlockList: forbiddenTo(scope) },
        listener,
      ),
  });
}
