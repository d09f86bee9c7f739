import { takeMoves } from "../../browser_platform/browser_history.ts";

export type BackButtonOptions = { isWanted(): boolean; goBack(): void; signal: AbortSignal };

/**
 * The browser's own buttons and gestures for back and forward. They belong to the player while it is in front: the browser
 * is led to where it was, and the application never hears of it. Only going back closes the player.
 */
export function hearBackButton({ isWanted, goBack, signal }: BackButtonOptions): void {
  /** Null while the browser stands where it was. */
  let undone: number | null = null;
  takeMoves((steps) => {
    if (undone !== null) {
      if (undone < 0) goBack();
      undone = null;
      return true;
    }
    if (steps === 0 || !isWanted()) return false;
    undone = steps;
    history.go(-steps);
    return true;
  }, signal);
}
