/** What is written for the time t shows at `offset` + `speedFactor` × t. Milliseconds. */
export interface SubtitleSync {
  readonly offset: number;
  readonly speedFactor: number;
}

/** A line that was heard: its time within the subtitles, and the position of the film. Milliseconds. */
export interface SyncPoint {
  readonly line: number;
  readonly position: number;
}

export const inStep: SubtitleSync = { offset: 0, speedFactor: 1 };

/** The time within the subtitles that shows at a position of the film; never below 0. */
export function adjustedSubtitlePosition(position: number, { offset, speedFactor }: SubtitleSync): number {
  return toMicrosecond(Math.max(0, (position - offset) / speedFactor));
}

/** The position of the film at which a time within the subtitles shows. */
export function positionOfSubtitle(time: number, { offset, speedFactor }: SubtitleSync): number {
  return offset + toMicrosecond(time * speedFactor);
}

/** Else a line could miss the very moment that it was fitted to. */
function toMicrosecond(milliseconds: number): number {
  return Math.round(milliseconds * 1000) / 1000;
}
