import { localNetwork, otherMachines, thisMachine } from "../../web/blocked_addresses.ts";
import { OriginConnections } from "./origin_request.ts";

/** Where a torrent may reach others. "thisMachine" asks no tracker elsewhere and no distributed table. */
export type PeerScope = "anywhere" | "thisMachine";

export function forbiddenTo(scope: PeerScope) {
  return scope === "anywhere" ? thisMachine : otherMachines;
}

/** For the addresses that a torrent names: it may name a service of this machine, or the user's router. */
export class GuardedConnections implements Pick<OriginConnections, "agentFor" | "close"> {
  readonly #usual: OriginConnections;
  readonly #distant: OriginConnections;

  constructor(scope: PeerScope) {
    this.#usual = new OriginConnections(forbiddenTo(scope));
    this.#distant = scope === "anywhere" ? new OriginConnections(localNetwork) : this.#usual;
  }

  /** In the local network a request is harmless when it can't carry an order. */
  agentFor(address: URL) {
    return (address.search === "" || address.pathname === "/announce" ? this.#usual : this.#distant).agentFor(address);
  }

  close(): void {
    this.#usual.close();
    this.#distant.close();
  }
}
