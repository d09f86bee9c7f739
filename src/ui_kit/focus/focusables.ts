import type { Box } from "./nearest_box.ts";

const selector = ["a[href]", "button:not(:disabled)", "input:not(:disabled)", "textarea:not(:disabled)", "[tabindex]"]
  .map((kind) => `${kind}:not([tabindex="-1"]):not([aria-disabled="true"])`)
  .join(",");

const excluded = "[inert],[data-focus-skip],[data-focus-skip-inside] *";

/** The controls that arrow keys can reach, in document order. */
export function focusablesIn(region: Element): HTMLElement[] {
  return [...region.querySelectorAll<HTMLElement>(selector)].filter(isReachable);
}

export function isFocusable(element: Element): element is HTMLElement {
  return element.matches(selector) && isReachable(element);
}

function isReachable(element: Element): boolean {
  return !element.closest(excluded) && isVisible(element);
}

/** Whether it has a place on the page and isn't hidden, though it may lie behind something or be scrolled away. */
export function isVisible(element: Element): boolean {
  // The second is the older name of the first
  return element.checkVisibility({ visibilityProperty: true, checkVisibilityCSS: true });
}

/** Only the viewer leads the focus there: it opens a menu over the page. */
export function isNavigation(control: HTMLElement): boolean {
  return control.closest("nav") !== null;
}

export function boxOf(element: Element): Box {
  return element.getBoundingClientRect();
}

/**
 * The focused control, or null when the page itself has the focus. On a slow device the browser takes it only later from
 * what has become inert.
 */
export function focusedElement(): HTMLElement | null {
  const element = document.activeElement;
  return element instanceof HTMLElement && element !== document.body && !element.closest("[inert]") ? element : null;
}
