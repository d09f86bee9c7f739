import { focusRegion } from "./focus_scopes.ts";
import { focusablesIn, focusedElement, isFocusable } from "./focusables.ts";
import { inputMode } from "./input_mode.ts";

interface Place {
  /** Keys of the control and of what lies around it, the outermost first. */
  readonly keys: readonly string[];
  /** Among the controls of the innermost view with a key. */
  readonly index: number;
}

const places = new Map<string, Place>();
const waitMs = 4000;
/** For a new page to ask for the focus itself. */
const newPageMs = 150;
let awaited = 0;

/** Whether a page has just appeared and its place for the focus is still being looked for. */
export function isPlaceAwaited(): boolean {
  return awaited > 0;
}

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

/** The control marked for it, or the first one in the innermost marked view. */
function firstWanted(region: HTMLElement): HTMLElement | null {
  const marked = [...region.querySelectorAll<HTMLElement>("[data-autofocus]")].reverse();
  return marked.find(isFocusable) ?? marked.flatMap((view) => focusablesIn(view).slice(0, 1))[0] ?? null;
}

function find(region: HTMLElement, { keys, index }: Place): HTMLElement | null {
  let view = region;
  for (const key of keys) {
    const inner = view.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"]`);
    if (!inner) return null;
    view = inner;
  }
  return keys.length > 0 && view.matches("button,a,input,textarea,[tabindex]")
    ? view
    : (focusablesIn(view)[index] ?? null);
}

function restore(region: HTMLElement, place: Place | null): () => void {
  if (inputMode.value !== "keys") return () => {};
  const tryNow = () => {
    const focused = focusedElement();
    // A dialog in front keeps its focus, and so does a control that was given it meanwhile.
    if (focusRegion() !== document.body || (focused && region.contains(focused))) return true;
    const wanted = place ? find(region, place) : firstWanted(region);
    wanted?.focus({ preventScroll: true });
    return wanted !== null;
  };
  if (tryNow()) return () => {};
  let isEnded = false;
  awaited++;
  const end = () => {
    if (isEnded) return;
    isEnded = true;
    awaited--;
    changes.disconnect();
    clearTimeout(timer);
    window.removeEventListener("keydown", end, true);
  };
  const changes = new MutationObserver(() => {
    if (tryNow()) end();
  });
  const begin = performance.now();
  const takeFirst = () => {
    const first = focusablesIn(region)[0];
    // Something that is still loading wants the focus.
    const isWanted = !place && region.querySelector("[data-autofocus]") && performance.now() < begin + waitMs;
    if (!first || isWanted) {
      timer = setTimeout(takeFirst, newPageMs);
      return;
    }
    end();
    if (!focusedElement()) first.focus({ preventScroll: true });
  };
  let timer = setTimeout(takeFirst, place ? waitMs : newPageMs);
  changes.observe(region, { childList: true, subtree: true });
  window.addEventListener("keydown", end, true);
  return end;
}
