import { firstControlIn, patienceMs, seekFirstFocus, wantedIn } from "./first_focus.ts";
import { seekFocus } from "./focus_search.ts";
import { focusablesIn, focusedElement, isFocusable } from "./focusables.ts";

interface Place {
  /** Keys of the control and of what lies around it, the outermost first. */
  readonly keys: readonly string[];
  /** Among the controls of the innermost view with a key. */
  readonly index: number;
}

const places = new Map<string, Place>();

/**
 * Notes where the focus is on a page, and puts it there when the page comes back; on a new page it goes to the control
 * that wants it, or the first. What is still loading is waited for, unless the viewer moves on.
 */
export function followFocusPlace(region: HTMLElement, id: string): () => void {
  const note = ({ target }: FocusEvent) => {
    if (target instanceof HTMLElement) places.set(id, placeOf(target, region));
  };
  const stopWaiting = restore(region, places.get(id) ?? null);
  region.addEventListener("focusin", note);
  return () => {
    stopWaiting();
    region.removeEventListener("focusin", note);
  };
}

function placeOf(control: HTMLElement, region: HTMLElement): Place {
  const keys: string[] = [];
  for (let view: HTMLElement | null = control; view && view !== region; view = view.parentElement) {
    if (view.dataset.key) keys.unshift(view.dataset.key);
  }
  const around = control.dataset.key ? control : (control.closest<HTMLElement>("[data-key]") ?? region);
  return {
    keys,
    index: around === control ? 0 : focusablesIn(region.contains(around) ? around : region).indexOf(control),
  };
}

function find(region: HTMLElement, { keys, index }: Place): HTMLElement | null {
  let view = region;
  for (const key of keys) {
    const inner = view.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"]`);
    if (!inner) return null;
    view = inner;
  }
  return isFocusable(view) ? view : (focusablesIn(view)[index] ?? null);
}

function restore(region: HTMLElement, place: Place | null): () => void {
  // Part of a page that lies below another one
  const isCovered = region.closest("[inert]") !== null;
  if (isCovered || region.contains(focusedElement())) return () => {};
  if (!place) return seekFirstFocus(region);
  return seekFocus({
    region: document.body,
    find: () => find(region, place),
    standIn: (waitedMs) => (waitedMs < patienceMs ? null : (wantedIn(region) ?? firstControlIn(region))),
  });
}
