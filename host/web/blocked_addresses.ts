import https from "node:https";
import { BlockList, connect, type IPVersion, type SocketAddress, type TcpNetConnectOpts } from "node:net";
import { networkInterfaces } from "node:os";
import type { Duplex } from "node:stream";

/**
 * Addresses that a request may not reach, as the option `blockList` of an agent or a socket: what counts is where the
 * connection would go, whatever name or redirect led there.
 */
class Blocked extends BlockList {
  readonly #find: () => BlockList;

  constructor(find: () => BlockList) {
    super();
    this.#find = find;
  }

  override check(address: SocketAddress | string, version?: IPVersion): boolean {
    return this.#find().check(address as string, version);
  }
}

/** This machine under each of its addresses, which change with its networks. */
export const thisMachine: BlockList = new Blocked(() => withThisMachine(new BlockList()));

/** This machine, and all that is reached without the internet. */
export const localNetwork: BlockList = new Blocked(() => {
  const list = withThisMachine(new BlockList());
  for (const [net, prefix] of privateNetworks) list.addSubnet(net, prefix, net.includes(":") ? "ipv6" : "ipv4");
  return list;
});

/** All but the addresses that only this machine knows. */
export const otherMachines = new BlockList();
otherMachines.addRange("0.0.0.0", "126.255.255.255");
otherMachines.addRange("128.0.0.0", "255.255.255.255");
otherMachines.addRange("::2", "ffff:ffff:ffff:ffff:ffff:ffff:ffff:ffff", "ipv6");

const privateNetworks = [
  ["10.0.0.0", 8],
  ["100.64.0.0", 10],
  ["169.254.0.0", 16],
  ["172.16.0.0", 12],
  ["192.168.0.0", 16],
  ["fc00::", 7],
  ["fe80::", 10],
] as const;

function withThisMachine(list: BlockList): BlockList {
  list.addSubnet("0.0.0.0", 8);
  list.addSubnet("127.0.0.0", 8);
  list.addSubnet("::", 127, "ipv6");
  for (const { address, family } of Object.values(networkInterfaces()).flatMap((entries) => entries ?? [])) {
    list.addAddress(address, family === "IPv6" ? "ipv6" : "ipv4");
  }
  return list;
}

/** The one of Node passes the option `blockList` over. */
export class HttpsAgent extends https.Agent {
  override createConnection(options: https.RequestOptions, done?: (error: Error | null, stream: Duplex) => void) {
    if (!("blockList" in options && options.blockList)) return super.createConnection(options, done);
    const socket = connect(options as TcpNetConnectOpts);
    return super.createConnection({ ...options, socket } as https.RequestOptions, done);
  }
}
