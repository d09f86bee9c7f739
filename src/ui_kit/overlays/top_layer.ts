let host: HTMLElement | null = null;

/** The element that holds every dialog and message. */
export function setOverlayHost(element: HTMLElement | null): void {
  host = element;
}

/** Shows an element above the whole page, and dialogs and messages above it, until the answered function is called. */
export function showAbovePage(element: HTMLElement): () => void {
  const layers = [element, ...(host ? [host] : [])];
  const rise = () => {
    for (const layer of layers) {
      layer.popover = "manual";
      if (layer.matches(":popover-open")) layer.hidePopover();
      layer.showPopover();
    }
  };
  rise();
  // What enters the top layer later, as the page itself does in full screen, lies above what was there
  document.addEventListener("fullscreenchange", rise);
  return () => {
    document.removeEventListener("fullscreenchange", rise);
    for (const layer of layers) {
      if (layer.matches(":popover-open")) layer.hidePopover();
      layer.popover = null;
    }
  };
}
