/** What the display's cut-outs and rounded corners take away; a frame isn't told it by the browser. */
export function readSafeArea(): Readonly<Record<"top" | "right" | "bottom" | "left", number>> {
  const probe = document.createElement("div");
  probe.style.cssText = `position: fixed; visibility: hidden; padding: ${["top", "right", "bottom", "left"]
    .map((side) => `env(safe-area-inset-${side}, 0px)`)
    .join(" ")}`;
  document.body.append(probe);
  const style = getComputedStyle(probe);
  const area = {
    top: Number.parseFloat(style.paddingTop),
    right: Number.parseFloat(style.paddingRight),
    bottom: Number.parseFloat(style.paddingBottom),
    left: Number.parseFloat(style.paddingLeft),
  };
  probe.remove();
  return area;
}
