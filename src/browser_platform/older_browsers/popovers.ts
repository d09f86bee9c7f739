/** Those that are open; the last one lies above the others. */
const shown = new Set<HTMLElement>();
const mostOpen = 9;
/** Above everything that the style sheets place. */
const lowest = 10_000;

/** Stands in for the browser's top layer, for popovers that are opened and closed by hand. */
export function addPopovers(): void {
  const { matches } = Element.prototype;
  Object.defineProperty(Element.prototype, "matches", {
    value(this: HTMLElement, selector: string) {
      return selector === ":popover-open" ? shown.has(this) : matches.call(this, selector);
    },
  });
  Object.defineProperties(HTMLElement.prototype, {
    popover: {
      get(this: HTMLElement) {
        return this.getAttribute("popover");
      },
      set(this: HTMLElement, kind: string | null) {
        if (kind !== null) this.setAttribute("popover", kind);
        else {
          this.hidePopover();
          this.removeAttribute("popover");
        }
      },
    },
    showPopover: {
      value(this: HTMLElement) {
        shown.delete(this);
        shown.add(this);
        arrange(this);
      },
    },
    hidePopover: {
      value(this: HTMLElement) {
        if (!shown.delete(this)) return;
        delete this.dataset.popoverLayer;
        arrange(this);
      },
    },
    togglePopover: {
      value(this: HTMLElement, force = !shown.has(this)) {
        if (force !== shown.has(this)) force ? this.showPopover() : this.hidePopover();
        return force;
      },
    },
  });
  const layers = Array.from({ length: mostOpen }, (_, layer) => {
    return `[data-popover-layer="${layer}"] { z-index: ${lowest + layer} }`;
  });
  const style = document.createElement("style");
  style.textContent = `:where([popover]:not([data-popover-layer])) { display: none } ${layers.join(" ")}`;
  document.head.append(style);
}

// By an attribute, as the elements change their own styles
function arrange(changed: HTMLElement): void {
  for (const [layer, element] of [...shown].entries()) element.dataset.popoverLayer = String(layer);
  setTimeout(() => changed.dispatchEvent(new Event("toggle")));
}
