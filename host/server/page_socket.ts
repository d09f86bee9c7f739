import { type RawData, type WebSocket, WebSocketServer } from "ws";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { HostPeer } from "../../src/shared/channels/index.ts";
import { ChannelPeer, type CoreFrame, largestMessage, SteadyWire } from "../../src/shared/host_protocol/index.ts";
import { linkCodes } from "../../src/shared/host_protocol/link_codes.ts";
import { errorText } from "../../src/shared/log.ts";

const heartbeatMs = 20_000;
/** For a page that fell silent without a farewell, as that of a phone in a pocket does. */
const longestAbsenceMs = 2 * 60 * 60_000;
/** What is kept for it meanwhile, in characters and bytes. */
const largestBacklog = 64 * 1024 * 1024;

/** For a page to store what it has before another one takes over. A sleeping one never answers. */
const longestHandOverMs = 1000;

export interface PageWork {
  /** A core message from the page. */
  receiveCore(frame: CoreFrame): void;
  /** The page is gone: everything that it began has to end. */
  close(): void;
}

/** Serves one page at a time: a newer one takes over, and the older hears of it. */
export class PageSocket {
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: largestMessage, perMessageDeflate: false });
  readonly #begin: (peer: ChannelPeer) => PageWork;
  readonly #log: (line: string) => void;
  #current: ServedPage | null = null;
  /** Newer pages come one after the other. */
  #takeOver = Promise.resolve();
  #isClosed = false;

  constructor(begin: (peer: ChannelPeer) => PageWork, log: (line: string) => void) {
    this.#begin = begin;
    this.#log = log;
  }

  get upgrade(): WebSocketServer["handleUpgrade"] {
    return this.#server.handleUpgrade.bind(this.#server);
  }

  /** `page`: its own name for itself. `isBack`: it was here before and wants to go on. */
  accept(socket: WebSocket, page: string, isBack: boolean): void {
    socket.on("error", (error) => this.#log(`Page connection: ${error.message}`));
    if (!isBack) {
      // What it has to say waits until it is served
      socket.pause();
      this.#takeOver = this.#takeOver
        .then(() => this.#serve(socket, page))
        .catch((error) => {
          this.#log(`Page not served: ${errorText(error)}`);
          socket.terminate();
        });
    } else if (this.#current?.name === page) this.#current.connect(socket);
    else socket.close(this.#current ? linkCodes.replaced : linkCodes.forgotten);
  }

  close(): void {
    this.#isClosed = true;
    this.#current?.end(linkCodes.stopped);
    this.#server.close();
  }

  async #serve(socket: WebSocket, page: string): Promise<void> {
    await this.#current?.handOver();
    if (this.#isClosed) return socket.terminate();
    this.#current?.end(linkCodes.replaced);
    const served = new ServedPage(page, this.#begin, this.#log, () => {
      if (this.#current === served) this.#current = null;
    });
    this.#current = served;
    served.connect(socket);
  }
}

/** Outlives its sockets, with all that the page has under way. */
class ServedPage {
  readonly name: string;
  readonly #peer: ChannelPeer;
  readonly #work: PageWork;
  readonly #ended: () => void;
  readonly #wire = new SteadyWire((message) => this.#peer.receive(message));
  #socket: WebSocket | null = null;
  #absence: NodeJS.Timeout | undefined;

  constructor(name: string, begin: (peer: ChannelPeer) => PageWork, log: (line: string) => void, ended: () => void) {
    this.name = name;
    this.#ended = ended;
    const send = (message: string | Uint8Array<ArrayBuffer>) => {
      this.#wire.send(message);
      if (!this.#socket && this.#wire.keptSize > largestBacklog) this.end();
    };
    this.#peer = new ChannelPeer(
      { send },
      {
        onCore: (frame) => this.#work.receiveCore(frame),
        onFault: (error) => log(`Page: ${errorText(error)}`),
      },
    );
    this.#work = begin(this.#peer);
  }

  connect(socket: WebSocket): void {
    this.#socket?.terminate();
    this.#socket = socket;
    clearTimeout(this.#absence);
    let isAlive = true;
    const heartbeat = setInterval(() => {
      if (!isAlive) return socket.terminate();
      isAlive = false;
      socket.ping();
      // The page can't see the ping
      this.#wire.confirm();
    }, heartbeatMs);
    socket.on("pong", () => {
      isAlive = true;
    });
    socket.on("message", (data, isBinary) => {
      if (this.#socket === socket) this.#wire.receive(isBinary ? bytesOf(data) : String(data));
    });
    socket.on("close", (code) => {
      clearInterval(heartbeat);
      if (this.#socket !== socket) return;
      this.#socket = null;
      this.#wire.disconnect();
      if (code !== linkCodes.broken && code !== linkCodes.givenUp) return this.end();
      this.#absence = setTimeout(() => this.end(), longestAbsenceMs);
      this.#absence.unref();
    });
    this.#wire.connect((message) => socket.readyState === socket.OPEN && socket.send(message));
    socket.resume();
  }

  /** Ends when the page has stored everything. */
  async handOver(): Promise<void> {
    if (!this.#socket) return;
    const peer: HostPeer = this.#peer;
    await peer.call(channelNames.application, "handOver", null, AbortSignal.timeout(longestHandOverMs)).catch(() => {});
  }

  end(code?: number): void {
    if (this.#peer.closed) return;
    clearTimeout(this.#absence);
    const socket = this.#socket;
    this.#socket = null;
    this.#wire.disconnect();
    this.#peer.close();
    this.#work.close();
    this.#ended();
    if (!socket) return;
    socket.close(code);
    setTimeout(() => socket.terminate(), 1000).unref();
  }
}

function bytesOf(data: RawData): Uint8Array {
  if (Array.isArray(data)) return Buffer.concat(data);
  return data instanceof ArrayBuffer ? new Uint8Array(data) : data;
}
