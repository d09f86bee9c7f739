import { connect, type TLSSocket } from "node:tls";
import {
  encodeGoogleCastMessage,
  type GoogleCastMessage,
  GoogleCastMessageReader,
} from "../../../src/shared/cast/google_cast_message.ts";
import { isJsonObject, type JsonObject, parseJsonOrNull } from "../../../src/shared/json/ordered_json.ts";

export const namespaces = {
  connection: "urn:x-cast:com.google.cast.tp.connection",
  heartbeat: "urn:x-cast:com.google.cast.tp.heartbeat",
  receiver: "urn:x-cast:com.google.cast.receiver",
  media: "urn:x-cast:com.google.cast.media",
} as const;

/** The receiver itself, not one of its applications. */
export const platformReceiver = "receiver-0";
const sender = "sender-0";

export interface ReceiverAddress {
  readonly address: string;
  readonly port: number;
}

interface ConnectionOptions extends ReceiverAddress {
  /** The key that it showed before; null when it was not met yet. */
  readonly expectedKey: string | null;
  /** What it says without being asked, and also what it answers. */
  onMessage(source: string, namespace: string, data: JsonObject): void;
  onLost(): void;
}

/** Somebody with another key answers where the receiver was. */
export class StrangeReceiverError extends Error {
  constructor() {
    super("Another device answers in the receiver's place.");
  }
}

/** The receiver took too long. */
export class SilentReceiverError extends Error {
  constructor() {
    super("The receiver does not answer.");
  }
}

const connectWithinMs = 8000;
const heartbeatMs = 5000;
const silenceMs = 13_000;
const answerWithinMs = 10_000;

/** Speaks with one receiver. Nothing is sent to one that has another key than expected. */
export class ReceiverConnection {
  readonly key: string;
  readonly #socket: TLSSocket;
  readonly #options: ConnectionOptions;
  readonly #reader = new GoogleCastMessageReader();
  readonly #waiting = new Map<number, PromiseWithResolvers<JsonObject>>();
  readonly #heartbeat: NodeJS.Timeout;
  #lastRequest = 0;
  #heardAt = Date.now();
  #closed = false;

  private constructor(socket: TLSSocket, key: string, options: ConnectionOptions) {
    this.#socket = socket;
    this.#options = options;
    this.key = key;
    socket.on("data", (bytes) => this.#read(bytes));
    socket.once("close", () => this.#end());
    this.#heartbeat = setInterval(() => {
      if (Date.now() - this.#heardAt > silenceMs) socket.destroy();
      else this.send(platformReceiver, namespaces.heartbeat, { type: "PING" });
    }, heartbeatMs);
    this.send(platformReceiver, namespaces.connection, { type: "CONNECT" });
  }

  static open(options: ConnectionOptions): Promise<ReceiverConnection> {
    const { address, port, expectedKey } = options;
    return new Promise((resolve, reject) => {
      // Receivers sign their certificates themselves and change them every day: what counts is that it stays the same.
      const socket = connect({ host: address, port, rejectUnauthorized: false });
      const limit = setTimeout(() => socket.destroy(new SilentReceiverError()), connectWithinMs);
      socket.once("close", () => clearTimeout(limit));
      socket.on("error", reject);
      socket.once("secureConnect", () => {
        clearTimeout(limit);
        const key = socket.getPeerCertificate().fingerprint256;
        if (!key || (expectedKey !== null && key !== expectedKey)) socket.destroy(new StrangeReceiverError());
        else resolve(new ReceiverConnection(socket, key, options));
      });
    });
  }

  send(destination: string, namespace: string, data: JsonObject): void {
    if (this.#closed) return;
    this.#socket.write(encodeGoogleCastMessage({ source: sender, destination, namespace, text: JSON.stringify(data) }));
  }

  /** The answer, whatever it says. */
  async request(
    destination: string,
    namespace: string,
    data: JsonObject,
    withinMs: number = answerWithinMs,
  ): Promise<JsonObject> {
    if (this.#closed) throw new SilentReceiverError();
    const requestId = ++this.#lastRequest;
    const waiting = Promise.withResolvers<JsonObject>();
    this.#waiting.set(requestId, waiting);
    const limit = setTimeout(() => waiting.reject(new SilentReceiverError()), withinMs);
    try {
      this.send(destination, namespace, { ...data, requestId });
      return await waiting.promise;
    } finally {
      clearTimeout(limit);
      this.#waiting.delete(requestId);
    }
  }

  /** The receiver goes on with what it does. `onLost` is not called. */
  close(): void {
    if (this.#closed) return;
    this.send(platformReceiver, namespaces.connection, { type: "CLOSE" });
    this.#finish();
    this.#socket.end();
    setTimeout(() => this.#socket.destroy(), 1000).unref();
  }

  #end(): void {
    if (this.#closed) return;
    this.#finish();
    this.#options.onLost();
  }

  #finish(): void {
    this.#closed = true;
    clearInterval(this.#heartbeat);
    for (const { reject } of this.#waiting.values()) reject(new SilentReceiverError());
  }

  #read(bytes: Buffer): void {
    try {
      for (const message of this.#reader.read(bytes)) this.#take(message);
    } catch {
      // Nothing that follows can be understood either.
      this.#socket.destroy();
    }
  }

  #take({ source, namespace, text }: GoogleCastMessage): void {
    this.#heardAt = Date.now();
    const data = parseJsonOrNull(text ?? "");
    if (!isJsonObject(data) || this.#closed) return;
    if (namespace === namespaces.heartbeat) {
      if (data.type === "PING") this.send(source, namespace, { type: "PONG" });
      return;
    }
    this.#options.onMessage(source, namespace, data);
    if (typeof data.requestId === "number") this.#waiting.get(data.requestId)?.resolve(data);
  }
}
