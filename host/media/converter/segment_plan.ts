/** Segments long enough to be worth a request each, short enough to start quickly. */
const COPIED_SEGMENT_MS = 2000;
const ENCODED_SEGMENT_MS = 1000;
const SHORTEST_LAST_SEGMENT_MS = 500;

/** Segments that begin with key frames, so that pictures can be passed on as they are. */
export function boundariesAtKeyFrames(keyFramesMs: readonly number[], durationMs: number): number[] {
  const boundaries = [0];
  for (const time of keyFramesMs) {
    if (time - boundaries.at(-1)! >= COPIED_SEGMENT_MS) boundaries.push(time);
  }
  return endedAt(boundaries, durationMs);
}

/** Segments of one length, for pictures that get their key frames here. */
export function evenBoundaries(durationMs: number): number[] {
  const boundaries = [0];
  for (let time = ENCODED_SEGMENT_MS; time < durationMs; time += ENCODED_SEGMENT_MS) boundaries.push(time);
  return endedAt(boundaries, durationMs);
}

function endedAt(boundaries: number[], durationMs: number): number[] {
  while (boundaries.length > 1 && durationMs - boundaries.at(-1)! < SHORTEST_LAST_SEGMENT_MS) boundaries.pop();
  return [...boundaries, durationMs];
}
