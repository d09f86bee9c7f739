import { type ReadonlySignal, signal } from "@preact/signals";
import type { CastDevice } from "../../cast/models/cast_device.ts";
import { CastFailure } from "../../cast/models/cast_failure.ts";
import type { CastMediaRequest } from "../../cast/models/cast_media_request.ts";
import {
  type CastSessionState,
  idleCastSessionState,
  isSessionConnected,
} from "../../cast/models/cast_session_state.ts";
import type { UniversalCastController } from "../../cast/universal/universal_cast_controller.ts";
import { errorText, log } from "../../shared/log.ts";
import { pictureCache } from "../../ui_kit/index.ts";
import type { CastAttempt } from "./cast_attempts.ts";
import { connectionFailedText } from "./cast_texts.ts";
import { StartWaiter } from "./start_waiter.ts";

const reconnectLimitMs = 20_000;

/** What casting needs of the receivers. */
export type CastReceivers = Pick<
  UniversalCastController,
  "initialize" | "connect" | "disconnectCast" | "loadCastMedia" | "renewCastSource" | "sessionStates" | "leftMedia"
>;

/** The receiver that the user chose: reached again when it broke off, and given one film at a time. */
export class CastReceiver {
  readonly #receivers: CastReceivers;
  readonly #session = signal(idleCastSessionState("googleCast"));
  readonly #waiting = new Set<() => void>();
  #lastSent: CastAttempt | null = null;

  readonly session: ReadonlySignal<CastSessionState> = this.#session;
  /** The one of the last session; null when the user left it. */
  lastDevice: CastDevice | null = null;

  constructor(receivers: CastReceivers) {
    this.#receivers = receivers;
  }

  /** Whose film the receiver was given last. */
  get lastSent(): CastAttempt | null {
    return this.#lastSent;
  }

  noteSession(state: CastSessionState): void {
    this.#session.value = state;
    if (state.connection === "connected" && state.device) this.lastDevice = state.device;
    for (const look of [...this.#waiting]) look();
  }

  /** Before anything is sent. Fails when the receiver can't be reached. */
  async ensureConnected(): Promise<void> {
    if (this.#session.peek().connection === "connected" || (await this.reconnectWhilePreparing())) return;
    throw new CastFailure("connectionLost", connectionFailedText(), { retryable: true });
  }

  async reconnectWhilePreparing(): Promise<boolean> {
    const device = this.lastDevice;
    if (!device) return false;
    log("Cast receiver dropped while preparing; reconnecting");
    const late = Promise.withResolvers<never>();
    const timer = setTimeout(() => late.reject(new Error("the receiver doesn't answer")), reconnectLimitMs);
    try {
      await Promise.race([this.#receivers.connect(device, { isReconnect: true }), late.promise]);
    } catch (error) {
      log(`Cast reconnect failed: ${errorText(error)}`);
      return false;
    } finally {
      clearTimeout(timer);
    }
    return this.#hasConnected();
  }

  /**
   * Ends when the receiver plays the film, or something else is wanted. `onSend` is called when it is about to go out; from
   * then on a lost receiver ends the attempt.
   */
  async sendLoadAttempt(
    request: CastMediaRequest,
    attempt: CastAttempt,
    { onSend, tooLateText }: { onSend(): void; tooLateText?: string | undefined },
  ): Promise<void> {
    await this.ensureConnected();
    if (attempt.signal.aborted) return;
    const waiter = new StartWaiter(request.mediaId, tooLateText);
    attempt.waitFor(waiter);
    this.#lastSent = attempt;
    onSend();
    if (this.#session.peek().protocol === "airPlay") releaseAirPlayImageMemory();
    log("CAST load sending");
    this.#receivers.loadCastMedia(request).then(
      () => waiter.handOver(),
      (error) => waiter.fail(error),
    );
    await waiter.started;
    if (!attempt.signal.aborted) log("CAST receiver playing");
  }

  #hasConnected(): Promise<boolean> {
    return new Promise((resolve) => {
      const end = (isConnected: boolean) => {
        clearTimeout(timer);
        this.#waiting.delete(look);
        resolve(isConnected);
      };
      const look = () => {
        const state = this.#session.peek();
        if (state.connection === "connected") end(true);
        else if (state.connection === "failed" || state.connection === "disconnected") end(false);
      };
      const timer = setTimeout(() => end(isSessionConnected(this.#session.peek())), reconnectLimitMs);
      this.#waiting.add(look);
      look();
    });
  }
}

/** This device converts the film for such receivers, and needs the room. */
function releaseAirPlayImageMemory(): void {
  const { count, byteSize } = pictureCache;
  pictureCache.clear();
  log(`AirPlay Media3 memory guard released ${count} cached images (${byteSize} bytes).`);
}
