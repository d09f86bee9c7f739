import { positionOfSubtitle, type SubtitleSync, type SyncPoint } from "../../shared/subtitles/subtitle_sync.ts";

/** Nearer to each other, a moment's delay in the viewer's answer would count for too much. */
const leastSpanMs = 30_000;
const [slowest, fastest] = [0.8, 1.25];

/** Null when the two points can't belong to one subtitle. */
export function computeTwoPointSync(first: SyncPoint, second: SyncPoint): SubtitleSync | null {
  const span = second.line - first.line;
  if (Math.abs(span) < leastSpanMs) return null;
  const speedFactor = (second.position - first.position) / span;
  if (!(speedFactor >= slowest && speedFactor <= fastest)) return null;
  return { offset: first.position - positionOfSubtitle(first.line, { offset: 0, speedFactor }), speedFactor };
}
