import type { AirPlayProbe } from "./airplay_diagnostics.ts";
import type { CastDevice, CastProtocol } from "./cast_device.ts";
import type { CastMediaRequest } from "./cast_media_request.ts";
import type { CastSessionState } from "./cast_session_state.ts";
import type { RunningCast } from "./running_cast.ts";

/** What happens again and again: each listener hears what comes after it began to listen. */
export interface EventStream<T> {
  /** Answers how to stop listening. */
  listen(onEvent: (event: T) => void, onError?: (error: unknown) => void): () => void;
}

/** Names the command that a state answers. */
export interface CastCommandIds {
  readonly generationId: number;
  readonly requestId: number;
}

export interface ConnectOptions {
  /** What the receiver was given before, and may still play. */
  readonly running: RunningCast | null;
  /** Nobody chose the receiver anew: it has to be the one that it was. */
  readonly isReconnect: boolean;
}

/** How to reach the receivers of one protocol. Fails with a `CastFailure`. Times in milliseconds. */
export interface CastProtocolController {
  readonly protocol: CastProtocol;
  /** Each time all receivers. */
  readonly deviceUpdates: EventStream<readonly CastDevice[]>;
  readonly sessionStates: EventStream<CastSessionState>;
  /** Only of the AirPlay controller. */
  readonly diagnostics?: AirPlayProbe;
  /**
   * Once, before anything else; fails where the protocol can't work. `running`: what a page before this one left running
   * on one of the receivers, which is taken up again.
   */
  initialize(running: RunningCast | null): Promise<void>;
  startDiscovery(): Promise<void>;
  stopDiscovery(): Promise<void>;
  connect(device: CastDevice, generationId: number, options: ConnectOptions): Promise<void>;
  load(request: CastMediaRequest, ids: CastCommandIds): Promise<void>;
  play(ids: CastCommandIds): Promise<void>;
  pause(ids: CastCommandIds): Promise<void>;
  seek(position: number, ids: CastCommandIds): Promise<void>;
  /** 0 to 1. */
  setVolume(volume: number, ids: CastCommandIds): Promise<void>;
  stop(generationId: number): Promise<void>;
  disconnect(generationId: number): Promise<void>;
}
