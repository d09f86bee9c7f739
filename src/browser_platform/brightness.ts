/** How much of the picture the darkest setting covers: it must stay possible to find the way back. */
const darkest = 0.85;

/** The opacity of a black layer over what has this brightness, 0 to 1. */
export function dimmingOf(brightness: number): number {
  return (1 - brightness) * darkest;
}

/** A page can't reach the screen's own brightness, so a dark layer lies over everything. 1 is no layer. */
export function createDimmer(): (brightness: number) => void {
  const layer = document.createElement("div");
  layer.popover = "manual";
  layer.ariaHidden = "true";
  layer.style.cssText =
    "position:fixed;inset:0;width:auto;height:auto;margin:0;padding:0;border:0;background:#000;pointer-events:none";
  document.body.append(layer);

  // What opens later lies above what was there: the layer has to come up again.
  const rise = ({ target }: Event) => {
    if (target === layer || !layer.matches(":popover-open")) return;
    layer.hidePopover();
    layer.showPopover();
  };
  document.addEventListener("toggle", rise, true);
  document.addEventListener("fullscreenchange", rise);

  return (brightness) => {
    layer.style.opacity = String(dimmingOf(brightness));
    layer.togglePopover(brightness < 1);
  };
}
