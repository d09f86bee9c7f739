import { focusRegion } from "./focus_scopes.ts";
import { focusedElement, isNavigation } from "./focusables.ts";
import { inputMode } from "./input_mode.ts";

export interface FocusSearch {
  /** The page, or the dialog in front. While another dialog lies over it, the search rests. */
  readonly region: HTMLElement;
  /** The control that is to have the focus; null while it isn't there. */
  readonly find: () => HTMLElement | null;
  /** Another one in its place until then. */
  readonly standIn: (waitedMs: number) => HTMLElement | null;
}

const lookMs = 150;

let current: { readonly region: HTMLElement; readonly stop: () => void } | null = null;

/** Whether a control that is to have the focus isn't there yet. */
export function isFocusSought(region: HTMLElement): boolean {
  return current?.region === region;
}

/**
 * Gives the focus to a control as soon as it is there. Ends with the viewer's next step, with the next search, or when
 * the answered function is called.
 */
export function seekFocus({ region, find, standIn }: FocusSearch): () => void {
  current?.stop();
  // A finger or a mouse needs no focus.
  if (inputMode.peek() !== "keys") return () => {};
  const begin = performance.now();
  let isStandingIn = false;

  const look = () => {
    if (focusRegion() !== region) return;
    const control = find();
    if (!control) return;
    stop();
    control.focus({ preventScroll: true });
  };
  const lookFurther = () => {
    if (!region.isConnected) return stop();
    look();
    if (current !== search || focusRegion() !== region) return;
    const focused = focusedElement();
    // The page chosen in a menu may have nothing but its tabs
    if (focused && !isNavigation(focused)) return;
    isStandingIn = true;
    standIn(performance.now() - begin)?.focus({ preventScroll: true });
    isStandingIn = false;
  };
  const focused = () => {
    if (!isStandingIn && focusRegion() === region) stop();
  };
  // Without a focus the key did nothing.
  const pressed = () => {
    if (focusedElement() && focusRegion() === region) stop();
  };

  const changes = new MutationObserver(look);
  const timer = setInterval(lookFurther, lookMs);
  const stopModeWatch = inputMode.subscribe((mode) => {
    if (mode !== "keys") stop();
  });
  const stop = () => {
    if (current !== search) return;
    current = null;
    changes.disconnect();
    clearInterval(timer);
    stopModeWatch();
    document.removeEventListener("focusin", focused);
    window.removeEventListener("keydown", pressed, true);
  };
  const search = { region, stop };
  current = search;
  changes.observe(document.body, { childList: true, subtree: true });
  document.addEventListener("focusin", focused);
  window.addEventListener("keydown", pressed, true);
  look();
  return stop;
}
