import type { CastSessionState } from "../models/cast_session_state.ts";

interface AskedVolume {
  readonly sessionId: string | null;
  readonly volume: number;
  /** What the receiver reported then. */
  readonly before: number;
}

let asked: AskedVolume | null = null;

/** Keeps showing it until the receiver reports another volume than now. */
export function rememberAskedVolume({ sessionId, volume: before }: CastSessionState, volume: number): void {
  asked = { sessionId, volume, before };
}

export function shownVolume({ sessionId, volume }: CastSessionState): number {
  if (!asked || asked.sessionId !== sessionId) return volume;
  if (Math.abs(asked.before - volume) <= 0.001) return asked.volume;
  asked = null;
  return volume;
}
