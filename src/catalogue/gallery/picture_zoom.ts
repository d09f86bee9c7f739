/**
 * Lets an element be enlarged from 1 to 5 times and moved within its frame. The handlers share the
 * scale, the offset, the swiped distance and the pointers that are down; each changes some of
 * these and calls show, which limits the offset and writes the transform. The swipe is reported
 * only after the last finger is lifted.
 */
const largest = 5;
const doubleTapScale = 2.5;
const swipeLength = 60;

interface Point {
  readonly x: number;
  readonly y: number;
}

/** Has fingers, mouse and wheel enlarge and move a view; a sideways movement at its own size is a swipe. */
export function makeZoomable(frame: HTMLElement, onSwipe: (direction: 1 | -1) => void): () => void {
  const view = frame.firstElementChild as HTMLElement;
  const pointers = new Map<number, Point>();
  let scale = 1;
  let offset: Point = { x: 0, y: 0 };
  let swiped = 0;

  const show = () => {
    // Half of what sticks out on each side: a frame 400 wide at scale 2.5 leaves 300 either way.
    // At scale 1 there is none, which brings the view back to the middle.
    const room = { x: (frame.clientWidth * (scale - 1)) / 2, y: (frame.clientHeight * (scale - 1)) / 2 };
    offset = { x: within(offset.x, room.x), y: within(offset.y, room.y) };
    const x = scale === 1 ? swiped : offset.x;
    view.style.transform = `translate(${x}px, ${offset.y}px) scale(${scale})`;
    frame.toggleAttribute("data-zoomed", scale > 1);
  };
  /** What lies under the point stays there. */
  const zoom = (next: number, at: Point) => {
    const box = frame.getBoundingClientRect();
    // Measured from the middle of the frame, as the offset is.
    const from = { x: at.x - box.left - box.width / 2, y: at.y - box.top - box.height / 2 };
    const before = scale;
    scale = Math.max(1, Math.min(largest, next));
    // Taken after limiting: at the largest scale the share is 1, and the view doesn't drift. From
    // 1 to 2.5 with the point at 100, the offset goes from 0 to -150, and 100 × 2.5 - 150 is 100
    // again.
    const share = scale / before;
    offset = { x: from.x - (from.x - offset.x) * share, y: from.y - (from.y - offset.y) * share };
    show();
  };

  const down = (event: PointerEvent) => {
    frame.setPointerCapture(event.pointerId);
    pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    swiped = 0;
  };
  const move = (event: PointerEvent) => {
    const before = pointers.get(event.pointerId);
    // A mouse that moves with no button down has no entry.
    if (!before) return;
    const now = { x: event.clientX, y: event.clientY };
    const other = [...pointers].find(([id]) => id !== event.pointerId)?.[1];
    pointers.set(event.pointerId, now);
    if (other) {
      const middle = { x: (now.x + other.x) / 2, y: (now.y + other.y) / 2 };
      // Fingers that go from 100 to 150 apart enlarge 1.5 times. The lower bound of 1 prevents a
      // division by zero.
      zoom((scale * distance(now, other)) / Math.max(1, distance(before, other)), middle);
      return;
    }
    if (scale > 1) offset = { x: offset.x + now.x - before.x, y: offset.y + now.y - before.y };
    else swiped += now.x - before.x;
    show();
  };
  const up = (event: PointerEvent) => {
    if (!pointers.delete(event.pointerId) || pointers.size > 0) return;
    // Kept before the reset, which show needs to put the view back.
    const length = swiped;
    swiped = 0;
    show();
    // A movement to the left is negative and asks for the next picture; exactly 60 pixels isn't
    // enough.
    if (scale === 1 && Math.abs(length) > swipeLength) onSwipe(length < 0 ? 1 : -1);
  };
  const wheel = (event: WheelEvent) => {
    event.preventDefault();
    // The exponent makes equal turns cancel out: -100 multiplies by about 1.28, and 100 divides by
    // the same.
    zoom(scale * Math.exp(-event.deltaY / 400), { x: event.clientX, y: event.clientY });
  };
  const doubled = (event: MouseEvent) => {
    zoom(scale > 1 ? 1 : doubleTapScale, { x: event.clientX, y: event.clientY });
  };

  frame.addEventListener("pointerdown", down);
  frame.addEventListener("pointermove", move);
  frame.addEventListener("pointerup", up);
  frame.addEventListener("pointercancel", up);
  // Not passive, or preventDefault would have no effect and the page could scroll.
  frame.addEventListener("wheel", wheel, { passive: false });
  frame.addEventListener("dblclick", doubled);
  return () => {
    frame.removeEventListener("pointerdown", down);
    frame.removeEventListener("pointermove", move);
    frame.removeEventListener("pointerup", up);
    frame.removeEventListener("pointercancel", up);
    frame.removeEventListener("wheel", wheel);
    frame.removeEventListener("dblclick", doubled);
  };
}

const within = (value: number, room: number) => Math.max(-room, Math.min(room, value));
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);
