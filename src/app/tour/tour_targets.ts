/** The controls that the guided tour points at, in its order. */
export const tourTargets = ["provider", "search", "cast", "favorites", "library", "settings"] as const;
export type TourTarget = (typeof tourTargets)[number];

/** Value of `data-tour` on the target's control. */
export function tourKeyFor(target: TourTarget): string {
  return `tour-${target}`;
}
