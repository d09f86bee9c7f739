/*
 * Moves a pointer with the arrow keys of a remote control and reports presses and pushes against
 * the edges. Held keys drive a timer, and each tick writes the new position to signals of
 * appStateController, where the owner of the overlay can read it too. Enter or Select passes the
 * current position to onSelect. In full screen the mark hides when it rests; otherwise it stays
 * visible.
 */
import { useEffect, useRef } from "preact/hooks";
import { find } from "../../services/registry.ts";
import "./tv_pointer_overlay.css";

interface TvPointerOverlayProps {
  /** Enter or Select was pressed at this place, in pixels from the overlay's top left corner. */
  readonly onSelect: (x: number, y: number) => void;
  /** The pointer pushes against an edge, by so many pixels: what lies below may scroll. */
  readonly onPush?: (x: number, y: number) => void;
}

const tickMs = 16;
const hideMs = 3000;
const directions: Readonly<Record<string, readonly [number, number]>> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
};

/** Lies over a page that knows no remote control: the arrow keys move a pointer. */
export function TvPointerOverlay({ onSelect, onPush }: TvPointerOverlayProps) {
  const area = useRef<HTMLDivElement>(null);
  const { pointerPosition, pointerVisible, pointerSpeed, webFullscreen } = find("appStateController");
  // The listeners below are attached once and outlive a render; through the refs they reach the
  // newest callbacks instead of the first ones.
  const select = useRef(onSelect);
  select.current = onSelect;
  const push = useRef(onPush);
  push.current = onPush;

  useEffect(() => {
    const held = new Set<string>();
    let timer: ReturnType<typeof setInterval> | undefined;
    let hiding: ReturnType<typeof setTimeout> | undefined;

    // One step for all held keys. With a width of 800, a speed of 10 and x at 795, ArrowRight
    // gives 805; the pointer stops at 800 and onPush hears (5, 0).
    const move = () => {
      const { clientWidth, clientHeight } = area.current!;
      let { x, y } = pointerPosition.value;
      // Two held arrows add up to a diagonal, and opposite ones cancel out.
      for (const key of held) {
        x += directions[key]![0] * pointerSpeed.value;
        y += directions[key]![1] * pointerSpeed.value;
      }
      const inside = { x: Math.max(0, Math.min(clientWidth, x)), y: Math.max(0, Math.min(clientHeight, y)) };
      pointerPosition.value = inside;
      if (x !== inside.x || y !== inside.y) push.current?.(x - inside.x, y - inside.y);
      pointerVisible.value = true;
      hideLater();
    };
    // Each step restarts the countdown, so the mark goes only after three seconds without
    // movement, and only in full screen.
    const hideLater = () => {
      clearTimeout(hiding);
      if (webFullscreen.value) hiding = setTimeout(() => (pointerVisible.value = false), hideMs);
    };
    // Also runs on blur: the keyup of a held key may then never arrive, and the pointer would run
    // on.
    const stop = () => {
      held.clear();
      clearInterval(timer);
      timer = undefined;
    };
    const pressed = (event: KeyboardEvent) => {
      const isSelect = event.key === "Enter" || event.key === "Select";
      if (!isSelect && !directions[event.key]) return;
      // Comes before the check for repeats, so that repeated keydowns don't reach the page or
      // scroll it either.
      event.preventDefault();
      event.stopPropagation();
      // The timer does the repeating for arrows, and a held Enter presses just once.
      if (event.repeat) return;
      if (isSelect) {
        select.current(pointerPosition.value.x, pointerPosition.value.y);
        return;
      }
      held.add(event.key);
      // The first step is taken at once, so a tap shorter than a tick still moves the pointer.
      move();
      // A second arrow joins the running timer; another timer would double the speed.
      timer ??= setInterval(move, tickMs);
    };
    const released = ({ key }: KeyboardEvent) => {
      held.delete(key);
      if (held.size === 0) stop();
    };
    // A signal calls its subscriber at once with the current value, so this also sets the initial
    // visibility.
    const stopWatching = webFullscreen.subscribe((isFull) => {
      if (isFull) hideLater();
      else {
        clearTimeout(hiding);
        pointerVisible.value = true;
      }
    });
    // In the capture phase the window hears the keys before the focused element does; otherwise
    // StreamedPage's text area would send the arrows to the page as well.
    window.addEventListener("keydown", pressed, true);
    window.addEventListener("keyup", released, true);
    window.addEventListener("blur", stop);
    return () => {
      stop();
      clearTimeout(hiding);
      stopWatching();
      // The capture flag must match the one used for adding, or the listener would stay.
      window.removeEventListener("keydown", pressed, true);
      window.removeEventListener("keyup", released, true);
      window.removeEventListener("blur", stop);
    };
  }, [pointerPosition, pointerVisible, pointerSpeed, webFullscreen]);

  const { x, y } = pointerPosition.value;
  return (
    <div ref={area} class="tv-pointer" aria-hidden="true">
      {pointerVisible.value && <span class="tv-pointer__mark" style={{ transform: `translate(${x}px, ${y}px)` }} />}
    </div>
  );
}
