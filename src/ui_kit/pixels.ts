/** A style length: numbers are logical pixels. */
export function px(length: number | string): string {
  return typeof length === "number" ? `${length}px` : length;
}

/** Screen pixels for each logical one: more than one where the interface is enlarged for a TV. */
export function zoomOf(element: Element): number {
  return element.currentCSSZoom || 1;
}
