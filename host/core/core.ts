import type { CoreFrame } from "../../src/shared/host_protocol/index.ts";
import { errorText } from "../../src/shared/log.ts";
import { coreLogName, type FromCore, fromCore, type ToCore, toCore } from "../../src/shared/messages/index.ts";

/** The page that a message came from. Ids are its own: the next page begins to count anew. */
export interface CoreConnection {
  /** Aborted when the page is gone. */
  readonly signal: AbortSignal;
  /** Drops the message when the page is gone. */
  send<K extends keyof FromCore>(name: K, message: FromCore[K]): void;
  /** A line for the application's log. */
  log(text: string): void;
}

/** One handler for each message. It sends its answers itself, and one for each request, also on failure. */
export type CoreHandlers = {
  readonly [K in keyof ToCore]: (message: ToCore[K], connection: CoreConnection) => void | Promise<void>;
};

export interface NativeCore {
  connect(post: (frame: CoreFrame) => void): CoreLink;
  /** Ends when everything is written down and all work has stopped. */
  close(): Promise<void>;
}

export interface CoreLink {
  receive(frame: CoreFrame): void;
  /** The page is gone. */
  close(): void;
}

const nothing = new Uint8Array();
const encoder = new TextEncoder();

/** Binds the jobs' handlers to connections. A bad message costs one log line and nothing else. */
export function createCore(handlers: CoreHandlers, close: () => Promise<void>): NativeCore {
  return {
    close,
    connect(post) {
      const lost = new AbortController();
      const connection: CoreConnection = {
        signal: lost.signal,
        send(name, message) {
          if (lost.signal.aborted) return;
          const type = fromCore[name] as { toBytes(value: unknown): Uint8Array };
          post({ name, payload: type.toBytes(message), binary: nothing });
        },
        log(text) {
          if (!lost.signal.aborted) post({ name: coreLogName, payload: nothing, binary: encoder.encode(text) });
        },
      };
      return {
        async receive(frame) {
          if (lost.signal.aborted) return;
          try {
            if (!Object.hasOwn(toCore, frame.name)) throw new Error("unknown message type");
            const name = frame.name as keyof ToCore;
            const message = toCore[name].fromBytes(frame.payload) as never;
            await handlers[name](message, connection);
          } catch (error) {
            connection.log(`Message ${JSON.stringify(frame.name.slice(0, 80))} failed: ${errorText(error)}`);
          }
        },
        close: () => lost.abort(),
      };
    },
  };
}
