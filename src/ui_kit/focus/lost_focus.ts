import { firstControlIn, patienceMs, wantedIn } from "./first_focus.ts";
import { focusRegion } from "./focus_scopes.ts";
import { isFocusSought, seekFocus } from "./focus_search.ts";
import { focusablesIn, focusedElement } from "./focusables.ts";
import { inputMode } from "./input_mode.ts";

/** Gives the focus of a control that goes away to its neighbour, or to what takes its place later. */
export function replaceLostFocus(): () => void {
  let last: HTMLElement | null = null;
  const focused = ({ target }: FocusEvent) => {
    if (target instanceof HTMLElement) last = target;
  };
  const removals = new MutationObserver((changes) => {
    if (!last || last.isConnected || inputMode.value !== "keys" || focusedElement()) return;
    const lost = last;
    last = null;
    if (isFocusSought(focusRegion())) return;
    const removal = changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(lost)));
    if (removal) replace(removal);
  });
  document.addEventListener("focusin", focused);
  removals.observe(document.body, { childList: true, subtree: true });
  return () => {
    document.removeEventListener("focusin", focused);
    removals.disconnect();
  };
}

function replace(removal: MutationRecord): void {
  const region = focusRegion();
  const around = (removal.target as HTMLElement).closest<HTMLElement>("[data-autofocus],.page-place");
  const view = around && region.contains(around) ? around : region;
  // What lies beside a closed dialog has nothing to do with it.
  const neighbour = view === document.body ? null : neighbourOf(removal, view);
  if (neighbour) {
    neighbour.focus({ preventScroll: true });
    return;
  }
  seekFocus({
    region,
    find: () => wantedIn(view) ?? firstControlIn(view),
    standIn: (waitedMs) => (waitedMs < patienceMs ? null : (wantedIn(region) ?? firstControlIn(region))),
  });
}

/** The control that followed the removed one in the view, or the last one before it. */
function neighbourOf({ target, nextSibling }: MutationRecord, view: HTMLElement): HTMLElement | null {
  for (let place: Node | null = target; place && view.contains(place); place = place.parentNode) {
    const controls = focusablesIn(place as HTMLElement);
    if (controls.length === 0) continue;
    const after = nextSibling && controls.find((control) => isAtOrAfter(nextSibling, control));
    return after || controls.at(-1)!;
  }
  return null;
}

function isAtOrAfter(node: Node, control: HTMLElement): boolean {
  return node === control || (node.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}
