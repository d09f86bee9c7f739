/**
 * Browsers that don't tell an element's zoom leave it out of rectangles too, but not out of the pointer's place and the
 * window's size. For a document that is enlarged as a whole; each has classes of its own.
 */
export function enlargeRectangles({ Element, DOMRect }: typeof globalThis): void {
  const { getBoundingClientRect } = Element.prototype;
  if ("currentCSSZoom" in Element.prototype) return;
  Object.defineProperties(Element.prototype, {
    currentCSSZoom: {
      get(this: Element) {
        return Number(this.ownerDocument.documentElement.style.zoom) || 1;
      },
    },
    getBoundingClientRect: {
      value(this: Element) {
        const { x, y, width, height } = getBoundingClientRect.call(this);
        const zoom = this.currentCSSZoom;
        return new DOMRect(x * zoom, y * zoom, width * zoom, height * zoom);
      },
    },
  });
}
