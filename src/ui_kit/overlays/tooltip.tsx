/*
 * Shows the `data-tooltip` text of one control at a time. Listeners on the document pick the
 * control and start a delay; when it runs out the control goes into the state, the label is drawn,
 * and a layout effect measures and places it before the paint. A press, a key or a lost focus
 * takes it away.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { inputMode } from "../focus/input_mode.ts";
import { px, zoomOf } from "../pixels.ts";
import "./tooltip.css";

const hoverMs = 500;

/** Names the control under the mouse or with the focus, where it has the attribute `data-tooltip`. */
export function TooltipView() {
  const [control, setControl] = useState<HTMLElement | null>(null);
  const label = useRef<HTMLSpanElement>(null);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const hide = () => {
      clearTimeout(timer);
      setControl(null);
    };
    // Hiding first clears the timer, so moving between parts of one control starts the delay
    // again.
    const reached = (event: Event) => {
      hide();
      // A tap gives the focus too, and browsers send a mouse after it; nothing would take the tooltip away again.
      const isMouse = "pointerType" in event && event.pointerType === "mouse";
      const isHovered = isMouse && matchMedia("(hover: hover)").matches;
      if (!isHovered && (event.type !== "focusin" || inputMode.value !== "keys")) return;
      // The target may be an icon inside the control, so the search goes up through its ancestors.
      const target = event.target instanceof Element ? event.target.closest<HTMLElement>("[data-tooltip]") : null;
      // The control may have left the page during the delay, and a detached one has no place to
      // point at.
      if (target) timer = setTimeout(() => target.isConnected && setControl(target), hoverMs);
    };
    const events = { pointerover: reached, focusin: reached, focusout: hide, pointerdown: hide, keydown: hide };
    for (const [name, listener] of Object.entries(events)) document.addEventListener(name, listener, { passive: true });
    return () => {
      clearTimeout(timer);
      for (const [name, listener] of Object.entries(events)) document.removeEventListener(name, listener);
    };
  }, []);

  useLayoutEffect(() => {
    if (!control || !label.current) return;
    const zoom = zoomOf(control);
    const box = control.getBoundingClientRect();
    // The label's own size is scaled to compare with the control's box and the window; the
    // division by `zoom` below turns the result back into style lengths.
    const [width, height] = [label.current.offsetWidth * zoom, label.current.offsetHeight * zoom];
    const gap = 8 * zoom;
    // Centred under the control but kept a gap from the edges: at zoom 1, a control from 0 to 40
    // and a label 100 wide give -30, which becomes 8. In a window too narrow for both gaps the
    // left one wins.
    const left = Math.max(gap, Math.min((box.left + box.right - width) / 2, innerWidth - width - gap));
    const top = box.bottom + gap + height > innerHeight ? box.top - gap - height : box.bottom + gap;
    Object.assign(label.current.style, { left: px(left / zoom), top: px(top / zoom) });
  }, [control]);

  if (!control) return null;
  return (
    <span ref={label} class="tooltip" aria-hidden="true">
      {control.dataset.tooltip}
    </span>
  );
}
