import { progressDuration, resumePositionFor, resumePositionOf } from "../../shared/items/index.ts";
import type { ProgItem } from "../../shared/messages/index.ts";
import type { LocalPlace } from "./local_playback.ts";

/** Milliseconds. */
export interface StartPlace {
  readonly position: number;
  /** Null when it isn't known. */
  readonly duration: number | null;
}

export const fromBeginning: StartPlace = { position: 0, duration: null };

/** Where the receiver begins: at the place on this device when the film was under way here, else where it was left. */
export function castStartPlace(saved: ProgItem | null, local: LocalPlace | null): StartPlace {
  const savedDuration = progressDuration(saved);
  const localSeconds = Math.floor((local?.position ?? 0) / 1000);
  const duration = local?.duration ? Math.floor(local.duration / 1000) : null;
  const seconds = localSeconds > 0 ? resumePositionFor(duration, localSeconds, null) : resumePositionOf(saved);
  if (seconds === null) return fromBeginning;
  const known = localSeconds > 0 ? (duration ?? savedDuration) : savedDuration;
  return { position: seconds * 1000, duration: known === null ? null : known * 1000 };
}
