import { isJsonObject, type JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { listOrEmpty, objectOrEmpty } from "../../../src/shared/json/value_or_default.ts";

/** What a receiver says about a film. Times in milliseconds. */
export interface MediaStatus {
  readonly mediaSessionId: number;
  /** The name of a `CastPlaybackState`. */
  readonly playback: string;
  readonly position: number;
  readonly rate: number;
  /** Null when not told. */
  readonly duration: number | null;
  readonly canSeek: boolean;
}

const seekCommand = 2;
const playerStates: Readonly<Record<string, string>> = {
  LOADING: "loading",
  BUFFERING: "buffering",
  PLAYING: "playing",
  PAUSED: "paused",
};
const idleReasons: Readonly<Record<string, string>> = { FINISHED: "ended", ERROR: "failed" };

/** Null when it has no film. */
export function readMediaStatus(message: JsonObject): MediaStatus | null {
  const status = listOrEmpty(message.status).find(isJsonObject);
  if (!status || typeof status.mediaSessionId !== "number") return null;
  const { duration } = objectOrEmpty(status.media);
  // A film that still loads counts as idle on older receivers, and as loading in the status beside it.
  const loads = objectOrEmpty(status.extendedStatus).playerState === "LOADING";
  return {
    mediaSessionId: status.mediaSessionId,
    playback: loads
      ? "loading"
      : (playerStates[String(status.playerState)] ?? idleReasons[String(status.idleReason)] ?? "idle"),
    position: milliseconds(status.currentTime) ?? 0,
    rate: typeof status.playbackRate === "number" ? status.playbackRate : 1,
    duration: milliseconds(duration) || null,
    canSeek: (Number(status.supportedMediaCommands) & seekCommand) !== 0,
  };
}

function milliseconds(seconds: unknown): number | null {
  return typeof seconds === "number" && Number.isFinite(seconds) && seconds >= 0 ? Math.round(seconds * 1000) : null;
}
