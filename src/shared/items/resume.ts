import type { ProgItem } from "../messages/index.ts";

// Where playback goes on. Times are seconds; null means from the beginning.

const maxSeconds = 2147483647;
/** Playback goes on a little before the place that was left, so that the viewer finds the way back in. */
export const rewindSeconds = 5;

/** The title's length, from how far it was watched. */
export function progressDuration(progress: ProgItem | null): number | null {
  if (!progress || progress.seconds <= 0) return null;
  const { seconds, ratio } = progress;
  if (!Number.isFinite(ratio) || ratio <= 0 || ratio > 1) return null;
  const duration = Math.round(seconds / ratio);
  return duration > 0 ? Math.min(duration, maxSeconds) : null;
}

export function resumePositionOf(progress: ProgItem | null): number | null {
  const total = progressDuration(progress);
  if (!progress || total === null) return null;
  return resumePositionFor(total, Math.min(progress.seconds, maxSeconds), progress.ratio);
}

export function resumePositionFor(total: number | null, position: number, ratio: number | null): number | null {
  return position >= 60 && !isWatchedToEnd(total, position, ratio) ? position - rewindSeconds : null;
}

function isWatchedToEnd(total: number | null, position: number, ratio: number | null): boolean {
  if (total === null || total <= 0) return ratio !== null && ratio >= 1;
  if (position >= total) return true;
  const share = ratio ?? Math.trunc(position * 1000) / Math.trunc(total * 1000);
  return share >= 0.9 && total - position <= 180;
}
