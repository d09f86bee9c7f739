/*
 * Answers the page's cast calls with at most one current session, and passes on what the browser
 * finds as a list of receivers. A connect call picks the device from the services found so far,
 * makes a session for it and returns at once; how it went comes later through `onReport`. Later
 * commands for a film or the volume reach that session only if they carry its generation number.
 * Reports of a session that was replaced or let go are dropped.
 */
import type { CastAnswer, CastCalls, CastReceiver, CastSessionReport } from "../../../src/shared/channels/cast.ts";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import { CastRefused } from "../cast_refusal.ts";
import { type FoundService, ServiceBrowser } from "../discovery/service_browser.ts";
import { RememberedKeys } from "../remembered_keys.ts";
import { GoogleCastSession } from "./google_cast_session.ts";

type Calls = Pick<
  CastCalls,
  | "initialize"
  | "discover"
  | "stopDiscovery"
  | "connect"
  | "load"
  | "play"
  | "pause"
  | "seek"
  | "setVolume"
  | "stopCasting"
  | "disconnect"
  | "syncSession"
>;

interface GoogleCastOptions {
  /** Each time all that are there. */
  onReceivers(receivers: readonly CastReceiver[]): void;
  onReport(report: CastSessionReport): void;
  log(line: string): void;
}

const done: CastAnswer = { ok: true };

/** Finds Google Cast receivers and plays on one of them. The session lasts when the page goes. */
export class GoogleCastSender {
  readonly #options: GoogleCastOptions;
  readonly #browser: ServiceBrowser;
  readonly #keys = new RememberedKeys();
  #session: GoogleCastSession | null = null;
  #generationId = 0;
  #stopsAtEnd = false;

  constructor(options: GoogleCastOptions) {
    this.#options = options;
    this.#browser = new ServiceBrowser({
      type: "_googlecast._tcp.local",
      onChange: () => this.#tellReceivers(),
      log: options.log,
    });
  }

  readonly handlers: Handlers<Calls> = {
    initialize: ({ stopOnAppTerminated }) => {
      this.#stopsAtEnd = stopOnAppTerminated;
      // The numbers of a new page begin anew.
      this.#generationId = 0;
      // The session takes number 0 too, so that `#current` accepts commands that carry 0. The
      // report comes second because it has to show that number.
      this.#session?.adopt();
      this.#session?.report();
      return done;
    },
    discover: () => {
      this.#browser.start();
      // The browser speaks up only when its list changed. A page that asks again with the same
      // devices around would hear nothing without this.
      this.#tellReceivers();
      return done;
    },
    stopDiscovery: () => {
      this.stopDiscovery();
      return done;
    },
    connect: ({ deviceId, generationId, isReconnect = false }) => {
      this.#generationId = generationId;
      const before = this.#living();
      // A session that is still connecting or reconnecting doesn't count here: it is left below
      // and a new one is made, even for the same device.
      if (before?.receiver.id === deviceId && before.isConnected) {
        before.generationId = generationId;
        before.report();
        return done;
      }
      before?.leave();
      this.#connect(deviceId, isReconnect);
      return done;
    },
    load: async (load) => {
      await this.#current(load).load(load);
      return done;
    },
    play: async (ids) => {
      await this.#current(ids).play();
      return done;
    },
    pause: async (ids) => {
      await this.#current(ids).pause();
      return done;
    },
    seek: async ({ positionMs, ...ids }) => {
      await this.#current(ids).seek(positionMs);
      return done;
    },
    setVolume: async ({ volume, ...ids }) => {
      await this.#current(ids).setVolume(volume);
      return done;
    },
    stopCasting: async ({ generationId }) => {
      this.#generationId = generationId;
      await this.#take()?.stop();
      return done;
    },
    disconnect: ({ generationId }) => {
      this.#generationId = generationId;
      this.#take()?.leave();
      return done;
    },
    syncSession: ({ allowDisconnected }) => {
      const session = this.#living();
      if (session) session.report();
      else if (allowDisconnected) this.#options.onReport(this.#noSession());
      return { ok: true, sessionPresent: session !== null };
    },
  };

  stopDiscovery(): void {
    this.#browser.stop();
  }

  async close(): Promise<void> {
    this.stopDiscovery();
    const session = this.#take();
    // A failed stop is swallowed, so closing doesn't reject because of the receiver.
    if (this.#stopsAtEnd) await session?.stop().catch(() => {});
    else session?.leave();
  }

  #connect(deviceId: string, isReconnect: boolean): void {
    // Looked up anew on each call, since a receiver may get another address. When the browser has
    // lost it, the service from the time of connecting still serves.
    const found = () => this.#browser.services.find((service) => receiverOf(service)?.id === deviceId);
    const service = found();
    if (!service) throw new CastRefused("connectionFailed", "The receiver is not in the network any more.", true);
    const session = new GoogleCastSession({
      receiver: {
        id: deviceId,
        name: receiverOf(service)!.name,
        address: () => found() ?? service,
      },
      knownKey: isReconnect ? this.#keys.expected(deviceId) : null,
      generationId: this.#generationId,
      onReport: (report) => {
        // The key is kept for a later reconnect even when the session isn't the current one. The
        // callback may use `session` because the constructor doesn't report.
        if (session.isConnected && session.key) this.#keys.met(deviceId, session.key);
        if (this.#session === session) this.#options.onReport(report);
      },
      log: this.#options.log,
    });
    this.#session = session;
    // Not awaited: `connect` turns a failed connection into a report instead of rejecting.
    void session.connect();
  }

  #living(): GoogleCastSession | null {
    return this.#session?.hasEnded ? null : this.#session;
  }

  #take(): GoogleCastSession | null {
    const session = this.#living();
    this.#session = null;
    return session;
  }

  /**
   * Gives the session that a command is for. If the session has generation 4, a command that
   * carries 3 is refused as cancelled, so a late one can't act on a newer connection.
   */
  #current({ generationId }: { generationId: number }): GoogleCastSession {
    const session = this.#living();
    if (!session) throw new CastRefused("connectionLost", "No receiver is connected.", true);
    if (generationId !== session.generationId) {
      throw new CastRefused("cancelled", "The command belongs to another connection.");
    }
    return session;
  }

  #noSession(): CastSessionReport {
    return {
      generationId: this.#generationId,
      requestId: 0,
      connection: "disconnected",
      playback: "idle",
      positionMs: 0,
      volume: 1,
      muted: false,
      canSeek: false,
    };
  }

  #tellReceivers(): void {
    const receivers = this.#browser.services.flatMap((service) => receiverOf(service) ?? []);
    this.#options.onReceivers(receivers);
  }
}

function receiverOf({ instance, address, port, facts }: FoundService): CastReceiver | null {
  const { id, fn, md } = facts;
  if (!id) return null;
  // The name is the first of `fn`, `md` and the instance up to its first dot that isn't empty:
  // "TV-1._googlecast._tcp.local" gives "TV-1".
  return { id, name: fn || md || instance.split(".")[0]!, address, port, ...(md && { model: md }) };
}
