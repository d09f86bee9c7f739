import { focusablesIn, focusedElement } from "./focusables.ts";
import { inputMode } from "./input_mode.ts";

const scopes: HTMLElement[] = [];

/** Where the focus may go: the top-most dialog or sheet, or the whole page. */
export function focusRegion(): HTMLElement {
  return scopes.at(-1) ?? document.body;
}

/**
 * Keeps the focus inside the element until the answered function is called; that gives it back to the control that had
 * it before.
 */
export function keepFocusInside(scope: HTMLElement): () => void {
  const before = focusedElement();
  scopes.push(scope);
  focusTopDialog();
  return () => {
    const index = scopes.indexOf(scope);
    if (index < 0) return;
    scopes.splice(index, 1);
    const focused = focusedElement();
    // What stays on the page, such as a player that filled the screen, keeps its focus
    const isToReturn = !focused || (scope.contains(focused) && !scope.contains(before));
    if (isToReturn && before?.isConnected) before.focus({ preventScroll: true });
  };
}

/** For when the page could be reached by nobody: the top-most dialog takes the focus that it could not have then. */
export function focusTopDialog(): void {
  const scope = scopes.at(-1);
  if (!scope || scope.contains(document.activeElement)) return;
  const control = firstControl(scope);
  control.focus({ preventScroll: true });
  if (control === scope) return;
  const { top } = control.getBoundingClientRect();
  control.scrollIntoView({ block: "nearest" });
  // The chosen line of a long list
  if (control.getBoundingClientRect().top !== top) control.scrollIntoView({ block: "center" });
}

function firstControl(scope: HTMLElement): HTMLElement {
  const wanted = scope.querySelector<HTMLElement>("[data-autofocus]");
  if (wanted) return wanted;
  // With a finger, a marked button would only irritate; the panel itself is read out.
  if (inputMode.value !== "keys") return scope;
  const controls = focusablesIn(scope);
  return controls.find((control) => control.matches('[aria-checked="true"]')) ?? controls[0] ?? scope;
}
