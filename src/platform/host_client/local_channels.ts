import type {
  ApplicationContract,
  Caller,
  Handlers,
  PageContracts,
  PlatformEvents,
} from "../../shared/channels/index.ts";
import {
  type ChannelPeer,
  type MethodHandlers,
  MissingMethodError,
  type StreamListener,
} from "../../shared/host_protocol/index.ts";
import type { Platform } from "../platform.ts";

/** Platform code beside the application, such as the player's, as its channel sees it. */
export interface LocalChannel<Contract> {
  /** Calls the application. */
  readonly call: Caller<Contract>;
  remove(): void;
}

/** Starts to send events to one listener, until the answered function is called. */
export type LocalEvents<Event> = (listener: StreamListener<Event>) => () => void;

export interface LocalChannels {
  /** Answers these methods here; those that are not among them go on to the host. */
  addPageChannel<N extends keyof PageContracts>(
    name: N,
    handlers: Handlers<PageContracts[N]>,
  ): LocalChannel<ApplicationContract<N>>;
  /** Takes the place of the host's events of this name. */
  addPageEvents<N extends keyof PlatformEvents>(name: N, events: LocalEvents<PlatformEvents[N]>): () => void;
}

export type Channels = LocalChannels & Pick<Platform, "channel" | "events">;

/** The application's channels: platform code beside it answers first, then the host. */
export function createLocalChannels(peer: ChannelPeer): Channels {
  const local = new Map<string, MethodHandlers[]>();
  const application = new Map<string, MethodHandlers[]>();
  const localEvents = new Map<string, LocalEvents<never>>();

  return {
    addPageChannel(name: string, handlers: MethodHandlers) {
      const remove = add(local, name, handlers);
      return {
        remove,
        async call<Result>(method: string, args: unknown = null, signal = new AbortController().signal) {
          const handler = find(application, name, method);
          if (!handler) throw new MissingMethodError(name, method);
          return ((await handler(args as never, signal)) ?? null) as Result;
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
      async invoke<Result>(method: string, args: unknown = null, signal = new AbortController().signal) {
        const handler = find(local, name, method);
        if (!handler) return peer.call<Result>(name, method, args, signal);
        signal.throwIfAborted();
        return ((await handler(args as never, signal)) ?? null) as Result;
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
