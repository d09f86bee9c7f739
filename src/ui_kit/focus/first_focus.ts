import { entryAt } from "./focus_groups.ts";
import { seekFocus } from "./focus_search.ts";
import { focusablesIn, isFocusable, isNavigation } from "./focusables.ts";

/** After which the viewer gets another control instead of the one that is still loading. */
export const patienceMs = 1000;
/** For a new page to ask for the focus itself. */
const newPageMs = 150;

const marked = "[data-autofocus]";

/**
 * Gives the focus to the control in the view that is marked for it, or to the first one in a marked view, once it is
 * there. Where several are marked, the last and innermost counts.
 */
export function seekFirstFocus(view: HTMLElement): () => void {
  return seekFocus({
    region: document.body,
    find: () => wantedIn(view),
    standIn: (waitedMs) =>
      waitedMs < (view.querySelector(marked) ? patienceMs : newPageMs) ? null : firstControlIn(view),
  });
}

/**
 * Leads the focus away from where it is to the first control in the view, once there is one. `region`: the dialog around
 * the view, or the page.
 */
export function leadFocusInto(view: HTMLElement, region: HTMLElement = document.body): () => void {
  return seekFocus({ region, find: () => firstControlIn(view), standIn: () => null });
}

export function wantedIn(view: HTMLElement): HTMLElement | null {
  const wanted = [...view.querySelectorAll<HTMLElement>(marked)].at(-1);
  if (!wanted) return null;
  return isFocusable(wanted) ? wanted : firstControlIn(wanted);
}

export function firstControlIn(view: HTMLElement): HTMLElement | null {
  const first = focusablesIn(view).find((control) => !isNavigation(control));
  return first ? entryAt(first) : null;
}
