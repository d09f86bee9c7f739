import { errorText } from "../log.ts";
import {
  type ChannelFrame,
  type CoreFrame,
  decodeChannelFrame,
  decodeCoreFrame,
  encodeChannelFrame,
  encodeCoreFrame,
  type WireError,
} from "./frames.ts";

const encoder = new TextEncoder();

/** A refusal that the other side gave on purpose. */
export class PlatformError extends Error {
  readonly code: string;
  readonly details: unknown;

  constructor(code: string, message = "", details: unknown = null) {
    super(message || code);
    this.name = "PlatformError";
    this.code = code;
    this.details = details;
  }
}

/** Nobody on the other side knows the method. */
export class MissingMethodError extends Error {
  constructor(channel: string, method: string) {
    super(`No method ${method} on channel ${channel}`);
    this.name = "MissingMethodError";
  }
}

/** The connection went away, or was never there. */
export class ConnectionLostError extends Error {
  constructor() {
    super("The connection is closed");
    this.name = "ConnectionLostError";
  }
}

export type MethodHandler = (args: never, signal: AbortSignal) => unknown;
export type MethodHandlers = Readonly<Record<string, MethodHandler>>;

export interface StreamListener<Value = unknown> {
  data(value: Value): void;
  error?(error: PlatformError): void;
}

/** One end of the wire; text and bytes as a WebSocket carries them. */
export interface Wire {
  send(data: string | Uint8Array<ArrayBuffer>): void;
}

/** The largest message that the host takes from a page, in bytes; a larger one costs the connection. */
export const largestMessage = 32 * 1024 * 1024;

export interface PeerOptions {
  /** In bytes. A larger message fails here and leaves the connection as it is. */
  readonly largestMessage?: number;
  /** A core message from the other side. */
  onCore?(frame: CoreFrame): void;
  /** The other side began or stopped to listen to a stream. */
  onListeners?(stream: string, listening: boolean): void;
  /** A failure that no call can carry back, such as a frame that can't be read. */
  onFault(error: unknown): void;
}

/** One end of the connection between page and host. Both ends are alike. */
export class ChannelPeer {
  readonly #wire: Wire;
  readonly #options: PeerOptions;
  readonly #handlers = new Map<string, MethodHandlers>();
  readonly #calls = new Map<number, { resolve(value: unknown): void; reject(error: unknown): void; where: string[] }>();
  readonly #running = new Map<number, AbortController>();
  readonly #listeners = new Map<string, Set<StreamListener>>();
  #lastId = 0;
  #closed = false;

  constructor(wire: Wire, options: PeerOptions) {
    this.#wire = wire;
    this.#options = options;
  }

  get closed(): boolean {
    return this.#closed;
  }

  /**
   * Answers the calls on a channel, until the answered function is called; further handlers of the same channel are
   * added to those there.
   */
  handle(channel: string, handlers: MethodHandlers): () => void {
    this.#handlers.set(channel, { ...this.#handlers.get(channel), ...handlers });
    return () => {
      const rest = Object.entries(this.#handlers.get(channel) ?? {}).filter(([name, own]) => handlers[name] !== own);
      this.#handlers.set(channel, Object.fromEntries(rest));
    };
  }

  call<Result = unknown>(channel: string, method: string, args: unknown = null, signal?: AbortSignal): Promise<Result> {
    if (this.#closed) return Promise.reject(new ConnectionLostError());
    if (signal?.aborted) return Promise.reject(signal.reason);
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      const abort = () => {
        this.#calls.delete(id);
        this.#send({ t: "cancel", id });
        reject(signal?.reason);
      };
      const ended = () => signal?.removeEventListener("abort", abort);
      signal?.addEventListener("abort", abort, { once: true });
      this.#calls.set(id, {
        where: [channel, method],
        resolve(value) {
          ended();
          resolve(value as Result);
        },
        reject(error) {
          ended();
          reject(error);
        },
      });
      try {
        this.#send({ t: "call", id, channel, method, args });
      } catch (error) {
        this.#settle(id)?.reject(error);
      }
    });
  }

  /** Hears a stream of the other side until the answered function is called. */
  listen(stream: string, listener: StreamListener): () => void {
    let listeners = this.#listeners.get(stream);
    if (!listeners) {
      listeners = new Set();
      this.#listeners.set(stream, listeners);
      this.#send({ t: "listen", stream });
    }
    listeners.add(listener);
    return () => {
      if (!listeners.delete(listener) || listeners.size > 0 || this.#listeners.get(stream) !== listeners) return;
      this.#listeners.delete(stream);
      this.#send({ t: "unlisten", stream });
    };
  }

  emit(stream: string, data: unknown): void {
    this.#send({ t: "event", stream, data });
  }

  sendCore(frame: CoreFrame): void {
    if (!this.#closed) this.#transmit(encodeCoreFrame(frame));
  }

  /** Takes what came over the wire. */
  receive(data: string | Uint8Array): void {
    if (this.#closed) return;
    if (typeof data === "string") {
      const frame = decodeChannelFrame(data);
      if (frame) this.#take(frame);
      else this.#options.onFault(new Error("A text frame could not be read"));
      return;
    }
    try {
      const frame = decodeCoreFrame(data);
      if (!frame) throw new Error("A binary frame could not be read");
      this.#options.onCore?.(frame);
    } catch (error) {
      this.#options.onFault(error);
    }
  }

  /** The wire is gone: open calls fail here, running ones are cancelled. */
  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    for (const call of [...this.#calls.values()]) call.reject(new ConnectionLostError());
    for (const running of this.#running.values()) running.abort(new ConnectionLostError());
    this.#calls.clear();
    this.#running.clear();
    this.#listeners.clear();
  }

  #send(frame: ChannelFrame): void {
    if (!this.#closed) this.#transmit(encodeChannelFrame(frame));
  }

  #transmit(data: string | Uint8Array<ArrayBuffer>): void {
    const { largestMessage = Number.POSITIVE_INFINITY } = this.#options;
    // A character takes up to three bytes.
    const size =
      typeof data === "string" && data.length * 3 > largestMessage ? encoder.encode(data).length : data.length;
    if (size > largestMessage) throw new PlatformError("too_large", "The message is too long");
    this.#wire.send(data);
  }

  #take(frame: ChannelFrame): void {
    switch (frame.t) {
      case "call":
        void this.#answer(frame.id, frame.channel, frame.method, frame.args);
        return;
      case "cancel":
        this.#running.get(frame.id)?.abort(new PlatformError("cancelled"));
        return;
      case "answer":
        this.#settle(frame.id)?.resolve(frame.result);
        return;
      case "error":
        this.#settle(frame.id)?.reject(readError(frame.error));
        return;
      case "missing": {
        const call = this.#settle(frame.id);
        call?.reject(new MissingMethodError(call.where[0]!, call.where[1]!));
        return;
      }
      case "listen":
      case "unlisten":
        this.#options.onListeners?.(frame.stream, frame.t === "listen");
        return;
      case "event":
        for (const listener of [...(this.#listeners.get(frame.stream) ?? [])]) listener.data(frame.data);
        return;
      default:
        this.#options.onFault(new Error("A text frame is of an unknown kind"));
    }
  }

  #settle(id: number) {
    const call = this.#calls.get(id);
    this.#calls.delete(id);
    return call;
  }

  async #answer(id: number, channel: string, method: string, args: unknown): Promise<void> {
    const handlers = this.#handlers.get(channel);
    if (!handlers || !Object.hasOwn(handlers, method)) {
      this.#send({ t: "missing", id });
      return;
    }
    const abort = new AbortController();
    this.#running.set(id, abort);
    try {
      const result = await handlers[method]!(args as never, abort.signal);
      this.#send({ t: "answer", id, result: result ?? null });
    } catch (error) {
      if (!(error instanceof PlatformError) && !abort.signal.aborted) this.#options.onFault(error);
      this.#send({ t: "error", id, error: wireError(error) });
    } finally {
      this.#running.delete(id);
    }
  }
}

function wireError(error: unknown): WireError {
  if (error instanceof PlatformError) return { code: error.code, message: error.message, details: error.details };
  return { code: "error", message: errorText(error) };
}

function readError(error: WireError | undefined): PlatformError {
  return new PlatformError(String(error?.code ?? "error"), String(error?.message ?? ""), error?.details ?? null);
}

/** Two wires that carry what one end sends to the other, in order and never at once. */
export function connectPeers(first: PeerOptions, second: PeerOptions): [ChannelPeer, ChannelPeer] {
  const a: ChannelPeer = new ChannelPeer({ send: (data) => queueMicrotask(() => b.receive(data)) }, first);
  const b: ChannelPeer = new ChannelPeer({ send: (data) => queueMicrotask(() => a.receive(data)) }, second);
  return [a, b];
}
