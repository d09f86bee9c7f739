import { isVisible } from "../../ui_kit/index.ts";

/** The controls that the guided tour points at, in its order. */
export const tourTargets = ["provider", "search", "cast", "favorites", "library", "settings"] as const;
export type TourTarget = (typeof tourTargets)[number];

/** Value of `data-tour` on the target's control. */
export function tourKeyFor(target: TourTarget): string {
  return `tour-${target}`;
}

/** Null while it doesn't show. Each layout has a control of its own. */
export function tourControl(target: TourTarget): HTMLElement | null {
  const controls = document.querySelectorAll<HTMLElement>(`[data-tour="${tourKeyFor(target)}"]`);
  return [...controls].find(isVisible) ?? null;
}
