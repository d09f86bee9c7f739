let host: HTMLElement | null = null;
/** In the order in which they came. */
const above = new Set<HTMLElement>();

/** The element that holds every dialog and message. */
export function setOverlayHost(element: HTMLElement | null): void {
  host = element;
}

/** Shows an element above the whole page, and dialogs and messages above it, until the answered function is called. */
export function showAbovePage(element: HTMLElement): () => void {
  const rise = () => {
    for (const layer of host ? [element, host] : [element]) {
      layer.popover = "manual";
      if (layer.matches(":popover-open")) layer.hidePopover();
      layer.showPopover();
    }
  };
  above.add(element);
  rise();
  // What enters the top layer later, as the page itself does in full screen, lies above what was there
  document.addEventListener("fullscreenchange", rise);
  return () => {
    document.removeEventListener("fullscreenchange", rise);
    above.delete(element);
    for (const layer of host && above.size === 0 ? [element, host] : [element]) {
      if (layer.matches(":popover-open")) layer.hidePopover();
      layer.popover = null;
    }
  };
}
