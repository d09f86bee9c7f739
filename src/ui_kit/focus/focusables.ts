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
  return !element.closest(excluded) && element.checkVisibility({ visibilityProperty: true });
}

export function boxOf(element: Element): Box {
  return element.getBoundingClientRect();
}

/** The focused control, or null when the page itself has the focus. */
export function focusedElement(): HTMLElement | null {
  const element = document.activeElement;
  return element instanceof HTMLElement && element !== document.body ? element : null;
}
