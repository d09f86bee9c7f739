/*
 * Turns the loose events of the engine into complete, checked values. valueAfter() reads each
 * field with a small reader that answers null for what it can't use, and then falls back to the
 * former value or to one that follows from the state. Nothing is changed in place, and an event
 * without effect gives back the same object, so identity tells whether anything happened.
 */
import type { VlcPlaybackState } from "../../../shared/channels/vlc_player.ts";
import { isJsonObject, type JsonObject } from "../../../shared/json/ordered_json.ts";

/** `code` is "playback_error" when none is given. */
export interface VlcPlayerError {
  readonly code: string;
  readonly message: string | null;
  readonly details: unknown;
}

/** What a player of the engine reports. Times in milliseconds. */
export interface VlcPlaybackValue {
  readonly state: VlcPlaybackState;
  readonly position: number;
  /** 0: not known. */
  readonly duration: number;
  /** Per cent. */
  readonly volume: number;
  readonly playbackSpeed: number;
  readonly audioDelay: number;
  readonly subtitleDelay: number;
  readonly isReady: boolean;
  readonly isSeekable: boolean;
  readonly isLive: boolean;
  readonly videoSize: { readonly width: number; readonly height: number } | null;
  /** 0 to 1; null while nothing is waited for. */
  readonly bufferingProgress: number | null;
  readonly bufferedPosition: number;
  readonly error: VlcPlayerError | null;
}

export const idleVlcValue: VlcPlaybackValue = {
  state: "idle",
  position: 0,
  duration: 0,
  volume: 100,
  playbackSpeed: 1,
  audioDelay: 0,
  subtitleDelay: 0,
  isReady: false,
  isSeekable: false,
  isLive: false,
  videoSize: null,
  bufferingProgress: null,
  bufferedPosition: 0,
  error: null,
};

const states: readonly VlcPlaybackState[] = [
  "idle",
  "opening",
  "buffering",
  "playing",
  "paused",
  "stopped",
  "ended",
  "error",
];
/**
 * "buffering" is not among them: unless the event says isReady itself, a player that buffers
 * counts as not ready.
 */
const openStates: readonly VlcPlaybackState[] = ["playing", "paused", "stopped", "ended"];

/** The value after an event of the player. What can't be read stays as it was; an event that changes nothing answers the same object. */
export function valueAfter(value: VlcPlaybackValue, event: unknown): VlcPlaybackValue {
  if (!isJsonObject(event)) return value;
  const state = states.find((name) => name === event.state) ?? value.state;
  // Without a medium the picture size is dropped, and the buffered position falls to 0 unless the
  // event gives one.
  const hasMedium = state !== "idle" && state !== "opening" && state !== "error";
  // Negative times are refused like unreadable ones, so the former value stays.
  const time = (key: string) => {
    const given = finite(event[key]);
    return given !== null && given >= 0 ? Math.round(given) : null;
  };
  const whole = (key: string) => {
    const given = finite(event[key]);
    return given === null ? null : Math.round(given);
  };
  // The event gives microseconds and the value holds milliseconds: 1500 becomes 1.5. Negative
  // delays are allowed.
  const delay = (key: string) => {
    const microseconds = whole(key);
    return microseconds === null ? null : microseconds / 1000;
  };
  const flag = (key: string) => (typeof event[key] === "boolean" ? event[key] : null);
  // Not all fields carry over. isReady follows from the state when it isn't given,
  // bufferingProgress lives while the state is "buffering", and an error is gone with the next
  // event that doesn't repeat it.
  const next: VlcPlaybackValue = {
    state,
    position: time("position") ?? value.position,
    duration: time("duration") ?? value.duration,
    volume: whole("volume") ?? value.volume,
    playbackSpeed: finite(event.playbackSpeed) ?? value.playbackSpeed,
    audioDelay: delay("audioDelay") ?? value.audioDelay,
    subtitleDelay: delay("subtitleDelay") ?? value.subtitleDelay,
    isReady: flag("isReady") ?? openStates.includes(state),
    isSeekable: flag("isSeekable") ?? value.isSeekable,
    isLive: flag("isLive") ?? value.isLive,
    videoSize: !hasMedium ? null : "videoSize" in event ? readSize(event.videoSize) : value.videoSize,
    bufferingProgress: state === "buffering" ? readProgress(event, value.bufferingProgress) : null,
    bufferedPosition: time("bufferedPosition") ?? (hasMedium ? value.bufferedPosition : 0),
    error: readError(event),
  };
  // The comparison as text depends on the order of the keys, so the literal above must list them
  // in the same order as idleVlcValue; otherwise equal values would count as changed.
  return JSON.stringify(next) === JSON.stringify(value) ? value : next;
}

function readSize(size: unknown): VlcPlaybackValue["videoSize"] {
  const { width, height } = isJsonObject(size) ? size : {};
  const [known, high] = [finite(width) ?? 0, finite(height) ?? 0];
  // Both sides must be above zero. A size of 0 by 9 gives null, not a half-known size.
  return known > 0 && high > 0 ? { width: known, height: high } : null;
}

function readProgress(event: JsonObject, before: number | null): number | null {
  // An event that doesn't mention progress keeps the former one, while an unreadable progress
  // makes it null. 1.7 is cut to 1.
  if (!("bufferingProgress" in event)) return before;
  const progress = finite(event.bufferingProgress);
  return progress === null ? null : Math.min(1, Math.max(0, progress));
}

function readError({ error, errorCode, errorDescription, errorDetails }: JsonObject): VlcPlayerError | null {
  // An error object takes precedence over the flat fields, which count if at least the code or the
  // description is a string.
  if (isJsonObject(error)) return vlcError(error.code, error.message, error.details);
  if (typeof errorCode !== "string" && typeof errorDescription !== "string") return null;
  return vlcError(errorCode, errorDescription, errorDetails);
}

function vlcError(code: unknown, message: unknown, details: unknown = null): VlcPlayerError {
  return {
    code: typeof code === "string" ? code : "playback_error",
    message: typeof message === "string" ? message : null,
    details,
  };
}

function finite(value: unknown): number | null {
  // Numbers in strings are not converted, and NaN and the infinities are refused.
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}
