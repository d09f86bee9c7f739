/** What browsers of televisions lack, and browsers elsewhere in the home, which open the page over http. */
export function takeAwayNewerFunctions(): void {
  const missing: readonly (readonly [object, readonly (string | symbol)[]])[] = [
    [URL, ["parse", "canParse"]],
    [Promise, ["withResolvers"]],
    [AbortSignal, ["any"]],
    [Map, ["groupBy"]],
    [Array.prototype, ["toSorted", "toReversed", "toSpliced", "with"]],
    [Element.prototype, ["currentCSSZoom"]],
    [HTMLElement.prototype, ["popover", "showPopover", "hidePopover", "togglePopover"]],
    [Crypto.prototype, ["randomUUID", "subtle"]],
    [Navigator.prototype, ["clipboard"]],
    [ReadableStream.prototype, ["values", Symbol.asyncIterator]],
  ];
  for (const [owner, names] of missing) for (const name of names) Reflect.deleteProperty(owner, name);
  // They leave the zoom out of rectangles, too
  const { getBoundingClientRect } = Element.prototype;
  Element.prototype.getBoundingClientRect = function () {
    const { x, y, width, height } = getBoundingClientRect.call(this);
    const zoom = Number(this.ownerDocument.documentElement.style.zoom) || 1;
    return new DOMRect(x / zoom, y / zoom, width / zoom, height / zoom);
  };
  // Phones may have only this one
  Object.assign(window, { ManagedMediaSource: MediaSource });
  Reflect.deleteProperty(window, "MediaSource");
}
