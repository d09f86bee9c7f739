/*
 * Models a casting session as a read-only snapshot. A protocol begins with the idle state, and a
 * change makes a new object with a fresh time instead of altering the old one, so a snapshot that
 * someone holds stays as it was.
 */
import type { CastDevice, CastProtocol } from "./cast_device.ts";
import type { CastFailure } from "./cast_failure.ts";
import type { CastMediaRequest } from "./cast_media_request.ts";

export const castConnectionStates = [
  "disconnected",
  "discovering",
  "connecting",
  "connected",
  "suspended",
  "reconnecting",
  "disconnecting",
  "failed",
] as const;
export type CastConnectionState = (typeof castConnectionStates)[number];

export const castPlaybackStates = ["idle", "loading", "buffering", "playing", "paused", "ended", "failed"] as const;
export type CastPlaybackState = (typeof castPlaybackStates)[number];

/** One protocol's session at one moment. Times in milliseconds. */
export interface CastSessionState {
  readonly protocol: CastProtocol;
  readonly connection: CastConnectionState;
  readonly playback: CastPlaybackState;
  readonly sessionId: string | null;
  /** 0: tied to no generation. */
  readonly generationId: number;
  /** The command that led to it; 0: none. */
  readonly requestId: number;
  readonly device: CastDevice | null;
  readonly media: CastMediaRequest | null;
  readonly position: number;
  readonly duration: number | null;
  /** 0 to 1. */
  readonly volume: number;
  readonly muted: boolean;
  readonly canSeek: boolean;
  readonly failure: CastFailure | null;
  /** Since the epoch. */
  readonly updatedAt: number;
}

/**
 * Nothing is known of a receiver yet, so seeking is off and the volume stands at full.
 */
export function idleCastSessionState(protocol: CastProtocol): CastSessionState {
  return {
    protocol,
    connection: "disconnected",
    playback: "idle",
    sessionId: null,
    generationId: 0,
    requestId: 0,
    device: null,
    media: null,
    position: 0,
    duration: null,
    volume: 1,
    muted: false,
    canSeek: false,
    failure: null,
    updatedAt: Date.now(),
  };
}

/**
 * An interrupted session, suspended or reconnecting, still counts as connected; "connecting" and
 * "disconnecting" do not.
 */
export function isSessionConnected({ connection }: CastSessionState): boolean {
  return connection === "connected" || connection === "suspended" || connection === "reconnecting";
}

/**
 * Protocol, session, generation and device are left out on purpose of the type: a change made this
 * way stays within the same session.
 */
type Changes = Partial<
  Pick<
    CastSessionState,
    "connection" | "playback" | "requestId" | "media" | "position" | "duration" | "volume" | "failure"
  >
>;

/** Null clears the failure; what is missing stays. */
export function changedSessionState(state: CastSessionState, changes: Changes): CastSessionState {
  // Later spreads win, so `{ position: 5000 }` on a playing state moves the position and keeps
  // "playing". Leave a key out to keep its value: one given as undefined would overwrite it.
  return { ...state, ...changes, updatedAt: Date.now() };
}
