import type { Socket } from "node:net";
import { noAnswer, openSocket } from "./open_socket.ts";
import { type RtspMessage, RtspMessageReader, writeRtspMessage } from "./rtsp_messages.ts";
import { channelKeys, SealedChannel } from "./sealed_channel.ts";

export interface ControlRequest {
  readonly body?: Uint8Array;
  readonly headers?: Readonly<Record<string, string>>;
  /** Those that steer the session itself are of another protocol than those that steer what plays. */
  readonly protocol?: "RTSP/1.0" | "HTTP/1.1";
}

export interface ControlAnswer extends RtspMessage {
  readonly status: number;
}

const connectWithinMs = 5000;
const answerWithinMs = 8000;
/** Receivers speak only with what names itself as one of their kind. */
const userAgent = "AirPlay/550.10";

/** The connection by which a receiver is steered: first open, and sealed after the pairing. */
export class ControlConnection {
  readonly #socket: Socket;
  readonly #reader = new RtspMessageReader();
  readonly #waiting: PromiseWithResolvers<ControlAnswer>[] = [];
  #sealed: SealedChannel | null = null;
  #lastNumber = 0;
  #isOver = false;
  /** Called once when the receiver closes, not after `close`. */
  onLost: () => void = () => {};

  private constructor(socket: Socket) {
    this.#socket = socket;
    socket.on("data", (bytes) => this.#read(bytes));
    socket.once("close", () => {
      const wasOver = this.#isOver;
      this.#finish();
      if (!wasOver) this.onLost();
    });
  }

  static async open(address: string, port: number): Promise<ControlConnection> {
    return new ControlConnection(await openSocket(address, port, connectWithinMs));
  }

  get localAddress(): string {
    return this.#socket.localAddress ?? "127.0.0.1";
  }

  /** The answer, whatever it says. */
  async request(method: string, path: string, options: ControlRequest = {}): Promise<ControlAnswer> {
    if (this.#isOver) throw new Error(noAnswer);
    const { body, headers = {}, protocol = "RTSP/1.0" } = options;
    const sent = writeRtspMessage(
      `${method} ${path} ${protocol}`,
      { CSeq: ++this.#lastNumber, "User-Agent": userAgent, ...headers },
      body,
    );
    const waiting = Promise.withResolvers<ControlAnswer>();
    this.#waiting.push(waiting);
    // Answers come in the order of the questions: after a missing one nothing fits any more.
    const limit = setTimeout(() => this.#socket.destroy(), answerWithinMs);
    try {
      this.#socket.write(this.#sealed?.seal(sent) ?? sent);
      return await waiting.promise;
    } finally {
      clearTimeout(limit);
    }
  }

  /** All that follows is sealed with keys that only the two know. */
  seal(sessionKey: Buffer): void {
    const { write, read } = channelKeys(sessionKey, "Control");
    this.#sealed = new SealedChannel(write, read);
  }

  close(): void {
    this.#isOver = true;
    this.#socket.end();
    setTimeout(() => this.#socket.destroy(), 500).unref();
  }

  #finish(): void {
    this.#isOver = true;
    for (const { reject } of this.#waiting.splice(0)) reject(new Error(noAnswer));
  }

  #read(bytes: Buffer): void {
    try {
      for (const message of this.#reader.read(this.#sealed?.open(bytes) ?? bytes)) {
        const status = Number(message.firstLine.split(" ")[1]);
        this.#waiting.shift()?.resolve({ ...message, status });
      }
    } catch {
      this.#socket.destroy();
    }
  }
}
