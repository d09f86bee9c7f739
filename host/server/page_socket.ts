import { type RawData, type WebSocket, WebSocketServer } from "ws";
import { channelNames } from "../../src/shared/channel_names.ts";
import { ChannelPeer, type CoreFrame, largestMessage } from "../../src/shared/host_protocol/index.ts";
import { errorText } from "../../src/shared/log.ts";

const heartbeatMs = 20_000;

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
  #endCurrent: ((reason: "replaced" | "stopped") => void) | null = null;

  constructor(begin: (peer: ChannelPeer) => PageWork, log: (line: string) => void) {
    this.#begin = begin;
    this.#log = log;
  }

  get upgrade(): WebSocketServer["handleUpgrade"] {
    return this.#server.handleUpgrade.bind(this.#server);
  }

  accept(socket: WebSocket): void {
    this.#endCurrent?.("replaced");
    let work: PageWork | null = null;
    const peer = new ChannelPeer(
      { send: (data) => socket.readyState === socket.OPEN && socket.send(data) },
      {
        onCore: (frame) => work?.receiveCore(frame),
        onFault: (error) => this.#log(`Page: ${errorText(error)}`),
      },
    );
    let alive = true;
    const heartbeat = setInterval(() => {
      if (!alive) return socket.terminate();
      alive = false;
      socket.ping();
    }, heartbeatMs);
    const end = () => {
      clearInterval(heartbeat);
      if (this.#endCurrent === endFor) this.#endCurrent = null;
      if (peer.closed) return;
      peer.close();
      work?.close();
    };
    const endFor = (reason: "replaced" | "stopped") => {
      if (reason === "replaced") peer.emit(channelNames.page, { kind: reason });
      end();
      socket.close(reason === "replaced" ? 4001 : 1001, reason);
      setTimeout(() => socket.terminate(), 1000).unref();
    };
    this.#endCurrent = endFor;
    socket.on("pong", () => (alive = true));
    socket.on("message", (data, isBinary) => peer.receive(isBinary ? bytesOf(data) : String(data)));
    socket.on("error", (error) => this.#log(`Page connection: ${error.message}`));
    socket.on("close", end);
    work = this.#begin(peer);
  }

  close(): void {
    this.#endCurrent?.("stopped");
    this.#server.close();
  }
}

function bytesOf(data: RawData): Uint8Array {
  if (Array.isArray(data)) return Buffer.concat(data);
  return data instanceof ArrayBuffer ? new Uint8Array(data) : data;
}
