import { createSocket } from "node:dgram";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { type AddressInfo, isIPv4, type Socket } from "node:net";
import { networkAddresses } from "../../web/own_addresses.ts";

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

/** Of one device at a time; receivers need a few. Without a limit anybody could take all that this process may open. */
const mostConnections = 64;

/** Receivers are web pages too. */
const openToAllPages = {
  "access-control-allow-origin": "*",
  "access-control-allow-methods": "GET, HEAD, OPTIONS",
  "access-control-allow-headers": "*, Range",
  "access-control-allow-private-network": "true",
  "access-control-expose-headers": "Content-Length, Content-Range, Accept-Ranges, Content-Type, Date",
};

/** Listens in the networks in which receivers are, and in no other. */
export class LanServer {
  readonly #answer: Answer;
  readonly #servers = new Map<string, Promise<Server>>();

  constructor(answer: Answer) {
    this.#answer = answer;
  }

  /** Where a receiver reaches this machine. Without an address: any other device in the network. */
  async originFor(receiver: string): Promise<string> {
    const address = await addressTowards(receiver);
    let server = this.#servers.get(address);
    if (!server) {
      server = listen(address, this.#answer);
      this.#servers.set(address, server);
      server.catch(() => this.#servers.delete(address));
    }
    return `http://${address}:${((await server).address() as AddressInfo).port}`;
  }

  async close(): Promise<void> {
    const servers = [...this.#servers.values()];
    this.#servers.clear();
    await Promise.all(servers.map(end));
  }
}

async function listen(address: string, answer: Answer): Promise<Server> {
  const server = createServer((request, response) => {
    const { port } = server.address() as AddressInfo;
    // Old renderers name no host. Another name than this is a page's attempt to pass for this machine
    const { host } = request.headers;
    if (host !== undefined && host !== `${address}:${port}`) return void response.writeHead(421).end();
    for (const [name, value] of Object.entries(openToAllPages)) response.setHeader(name, value);
    answer(request, response);
  });
  server.on("connection", limitConnections());
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(0, address, resolve);
  });
  return server;
}

function limitConnections(): (socket: Socket) => void {
  const open = new Map<string, number>();
  return (socket) => {
    const device = socket.remoteAddress ?? "";
    const count = (open.get(device) ?? 0) + 1;
    if (count > mostConnections) return void socket.destroy();
    open.set(device, count);
    socket.once("close", () => {
      const left = open.get(device)! - 1;
      if (left > 0) open.set(device, left);
      else open.delete(device);
    });
  };
}

async function end(starting: Promise<Server>): Promise<void> {
  const server = await starting.catch(() => null);
  if (!server) return;
  const closed = new Promise((resolve) => server.close(resolve));
  server.closeAllConnections();
  await closed;
}

/** No packet is sent: the system only tells which way it would go. */
async function addressTowards(receiver: string): Promise<string> {
  if (!isIPv4(receiver)) return ownAddress();
  const socket = createSocket("udp4");
  try {
    await new Promise<void>((resolve, reject) => {
      socket.once("error", reject);
      socket.connect(9, receiver, resolve);
    });
    return socket.address().address;
  } catch {
    return ownAddress();
  } finally {
    socket.close();
  }
}

function ownAddress(): string {
  return networkAddresses()[0] ?? "127.0.0.1";
}
