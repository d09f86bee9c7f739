import { takeMoves } from "../../browser_platform/browser_history.ts";

export type BackButtonOptions = { isWanted(): boolean; goBack(): void; signal: AbortSignal };

/**
 * The browser's own back button and gesture. They belong to the player while it is in front: the browser is led to where
 * it was, and the application never hears of it.
 */
export function hearBackButton({ isWanted, goBack, signal }: BackButtonOptions): void {
  let isReturning = false;
  takeMoves(() => {
    if (isReturning) {
      isReturning = false;
      goBack();
      return true;
    }
    isReturning = isWanted();
    if (isReturning) history.forward();
    return isReturning;
  }, signal);
}
