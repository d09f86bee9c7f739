export type Direction = "up" | "down" | "left" | "right";

export const arrowDirections: Readonly<Record<string, Direction>> = {
  ArrowUp: "up",
  ArrowDown: "down",
  ArrowLeft: "left",
  ArrowRight: "right",
};

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** A box seen along the way: how far it begins and ends, and its extent across. */
interface Span {
  readonly near: number;
  readonly far: number;
  readonly start: number;
  readonly end: number;
}

function along({ left, top, right, bottom }: Box, direction: Direction): Span {
  switch (direction) {
    case "down":
      return { near: top, far: bottom, start: left, end: right };
    case "up":
      return { near: -bottom, far: -top, start: left, end: right };
    case "right":
      return { near: left, far: right, start: top, end: bottom };
    case "left":
      return { near: -right, far: -left, start: top, end: bottom };
  }
}

/**
 * The index of the box to go to, or -1. What lies straight ahead comes first, however far; with `straightOnly` nothing
 * else counts.
 */
export function nearestBox(from: Box, boxes: readonly Box[], direction: Direction, straightOnly = false): number {
  const origin = along(from, direction);
  const middle = (origin.start + origin.end) / 2;
  let best = -1;
  let bestScore = Number.POSITIVE_INFINITY;
  let bestIsAhead = false;
  boxes.forEach((box, index) => {
    const span = along(box, direction);
    // A control that grew with the focus reaches a little into its neighbours.
    const overlap = origin.far - span.near;
    if (overlap > Math.min(origin.far - origin.near, span.far - span.near) / 2 || span.far <= origin.far) return;
    const shared = Math.min(origin.end, span.end) - Math.max(origin.start, span.start);
    const isAhead = shared > 1;
    if ((straightOnly || bestIsAhead) && !isAhead) return;
    const distance = Math.max(0, -overlap);
    const aside = Math.max(0, span.start - middle, middle - span.end);
    const score = isAhead
      ? distance + aside / 2 + Math.abs((span.start + span.end) / 2 - middle) / 1000
      : distance + 2 * aside;
    if (isAhead === bestIsAhead && score >= bestScore) return;
    best = index;
    bestScore = score;
    bestIsAhead = isAhead;
  });
  return best;
}

/** The index of the box whose middle is nearest, whatever the direction; -1 without boxes. */
export function nearestIndex(from: Box, boxes: readonly Box[]): number {
  const distances = boxes.map(
    (box) =>
      Math.abs(box.left + box.right - from.left - from.right) + Math.abs(box.top + box.bottom - from.top - from.bottom),
  );
  return distances.indexOf(Math.min(...distances));
}
