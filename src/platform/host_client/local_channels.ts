import {
  type ChannelPeer,
  type MethodHandlers,
  MissingMethodError,
  type StreamListener,
} from "../../shared/host_protocol/index.ts";
import type { EventChannel, MethodChannel } from "../platform.ts";

/** Platform code beside the application, such as the player's, as its channel sees it. */
export interface LocalChannel {
  /** Calls the application. */
  call(method: string, args?: unknown): Promise<unknown>;
  remove(): void;
}

/** Starts to send events to one listener, until the answered function is called. */
export type LocalEvents = (listener: StreamListener) => () => void;

export interface LocalChannels {
  /** Answers these methods here; those that are not among them go on to the host. */
  addPageChannel(name: string, handlers: MethodHandlers): LocalChannel;
  /** Takes the place of the host's events of this name. */
  addPageEvents(name: string, events: LocalEvents): () => void;
}

export interface Channels extends LocalChannels {
  channel(name: string): MethodChannel;
  events(name: string): EventChannel;
}

/** The application's channels: platform code beside it answers first, then the host. */
export function createLocalChannels(peer: ChannelPeer): Channels {
  const local = new Map<string, MethodHandlers[]>();
  const application = new Map<string, MethodHandlers[]>();
  const localEvents = new Map<string, LocalEvents>();

  return {
    addPageChannel(name, handlers) {
      const remove = add(local, name, handlers);
      return {
        remove,
        async call(method, args = null) {
          const handler = find(application, name, method);
          if (!handler) throw new MissingMethodError(name, method);
          return (await handler(args as never, new AbortController().signal)) ?? null;
        },
      };
    },
    addPageEvents(name, events) {
      localEvents.set(name, events);
      return () => {
        if (localEvents.get(name) === events) localEvents.delete(name);
      };
    },
    channel: (name) => ({
      async invoke(method, args = null, signal = new AbortController().signal) {
        const handler = find(local, name, method);
        if (!handler) return peer.call(name, method, args, signal);
        signal.throwIfAborted();
        return (await handler(args as never, signal)) ?? null;
      },
      handle(handlers) {
        const removeHere = add(application, name, handlers);
        const removeThere = peer.handle(name, handlers);
        return () => {
          removeHere();
          removeThere();
        };
      },
    }),
    events: (name) => ({
      listen: (listener) => localEvents.get(name)?.(listener) ?? peer.listen(name, listener),
    }),
  };
}

function add(table: Map<string, MethodHandlers[]>, name: string, handlers: MethodHandlers): () => void {
  table.set(name, [handlers, ...(table.get(name) ?? [])]);
  return () => {
    table.set(
      name,
      (table.get(name) ?? []).filter((other) => other !== handlers),
    );
  };
}

/** The handlers added last win. */
function find(table: Map<string, MethodHandlers[]>, name: string, method: string) {
  return table.get(name)?.find((handlers) => Object.hasOwn(handlers, method))?.[method];
}
