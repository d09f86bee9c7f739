import { type RawData, type WebSocket, WebSocketServer } from "ws";
import { ChannelPeer, type CoreFrame, largestMessage, SteadyWire } from "../../src/shared/host_protocol/index.ts";
import { linkCodes } from "../../src/shared/host_protocol/link_codes.ts";
import { errorText } from "../../src/shared/log.ts";

const heartbeatMs = 20_000;
/** For a page that fell silent without a farewell, as that of a phone in a pocket does. */
const longestAbsenceMs = 2 * 60 * 60_000;
/** What is kept for it meanwhile, in characters and bytes. */
const largestBacklog = 64 * 1024 * 1024;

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
    if (isBack && this.#current?.name !== page) {
      socket.close(this.#current ? linkCodes.replaced : linkCodes.forgotten);
      return;
    }
    if (!isBack) {
      this.#current?.end(linkCodes.replaced);
      const served = new ServedPage(page, this.#begin, this.#log, () => {
        if (this.#current === served) this.#current = null;
      });
      this.#current = served;
    }
    this.#current!.connect(socket);
  }

  close(): void {
    this.#current?.end(linkCodes.stopped);
    this.#server.close();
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
