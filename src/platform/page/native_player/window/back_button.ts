export type BackButtonOptions = { isWanted(): boolean; goBack(): void; signal: AbortSignal };

/**
 * The browser's own back button and gesture. They belong to the player while it is in front: the browser is led to where
 * it was, and the application never hears of it.
 */
export function hearBackButton({ isWanted, goBack, signal }: BackButtonOptions): void {
  let isReturning = false;
  addEventListener(
    "popstate",
    (event) => {
      if (isReturning) {
        isReturning = false;
        event.stopImmediatePropagation();
        goBack();
      } else if (isWanted()) {
        isReturning = true;
        event.stopImmediatePropagation();
        history.forward();
      }
    },
    { capture: true, signal },
  );
}
