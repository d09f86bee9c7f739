/**
 * What the page is doing. "switching": on the way from a source that failed to another one. "failedAll": every source was
 * tried; "failedManual": the one that the viewer chose can't be played.
 */
export type PlaybackPhase = "idle" | "loading" | "buffering" | "playing" | "switching" | "failedAll" | "failedManual";

export function isFailed(phase: PlaybackPhase): boolean {
  return phase === "failedAll" || phase === "failedManual";
}
