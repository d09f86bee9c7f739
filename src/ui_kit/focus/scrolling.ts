import { zoomOf } from "../pixels.ts";
import { boxOf } from "./focusables.ts";
import type { Direction } from "./nearest_box.ts";

const usualMs = 150;
const easeOut = (share: number) => 1 - (1 - share) ** 3;

interface Movement {
  left: number;
  top: number;
  frame: number;
}

const movements = new WeakMap<Element, Movement>();

/**
 * Moves the element to the middle of all that scrolls around it. Up and down, a view with `data-scroll-whole` moves as
 * one: the page stands still while the focus wanders inside. A scroller with `data-scroll-to="start"` brings both to its
 * top instead, less their `scroll-margin-top`. What lies in a view with `data-scroll-stays` is where it is however far
 * the page has scrolled, which therefore stands still.
 */
export function scrollIntoMiddle(element: Element, axis: "both" | "horizontal" = "both"): void {
  const box = boxOf(element);
  const whole = element.closest("[data-scroll-whole]");
  const wholeBox = whole && boxOf(whole);
  const staying = element.closest("[data-scroll-stays]");
  let [movedX, movedY] = [0, 0];
  for (const scroller of scrollersAround(element)) {
    if (staying && scroller.contains(staying)) return;
    const frame = boxOf(scroller);
    const zoom = zoomOf(scroller);
    // A long view only keeps still as far as it can be seen from its beginning.
    const isWhole = wholeBox && whole !== element && box.bottom - wholeBox.top <= frame.bottom - frame.top + 1;
    const { top: start, bottom: end } = isWhole ? wholeBox : box;
    const isToStart = (scroller as HTMLElement).dataset.scrollTo === "start" || end - start > frame.bottom - frame.top;
    const margin = isToStart ? Number.parseFloat(getComputedStyle(isWhole ? whole! : element).scrollMarginTop) : 0;
    const right = (box.left + box.right - frame.left - frame.right) / 2 - movedX;
    const down = (isToStart ? start - frame.top : (start + end - frame.top - frame.bottom) / 2) - movedY;
    const left = within(scroller.scrollLeft + right / zoom, scroller.scrollWidth - scroller.clientWidth);
    const top = within(scroller.scrollTop + down / zoom - margin, scroller.scrollHeight - scroller.clientHeight);
    movedX += (left - scroller.scrollLeft) * zoom;
    movedY += (top - scroller.scrollTop) * zoom;
    scrollSmoothly(scroller, left, axis === "both" ? top : scroller.scrollTop);
  }
}

/**
 * Scrolls on when there is no control that way. False when there is nothing more to see. What is still moving to the
 * focus gets there first: on its way more controls may appear.
 */
export function scrollFurther(from: Element, direction: Direction): boolean {
  for (const scroller of scrollersAround(from)) {
    if (movements.has(scroller)) return true;
    const step = { up: [0, -0.6], down: [0, 0.6], left: [-0.6, 0], right: [0.6, 0] }[direction] as [number, number];
    const left = within(
      scroller.scrollLeft + step[0] * scroller.clientWidth,
      scroller.scrollWidth - scroller.clientWidth,
    );
    const top = within(
      scroller.scrollTop + step[1] * scroller.clientHeight,
      scroller.scrollHeight - scroller.clientHeight,
    );
    if (Math.abs(left - scroller.scrollLeft) < 1 && Math.abs(top - scroller.scrollTop) < 1) continue;
    scrollSmoothly(scroller, left, top);
    return true;
  }
  return false;
}

/** At once when the system asks for less motion. A movement under way changes its aim. */
export function scrollSmoothly(scroller: Element, left: number, top: number, durationMs = usualMs): void {
  const running = movements.get(scroller);
  if (running) cancelAnimationFrame(running.frame);
  movements.delete(scroller);
  const [fromLeft, fromTop] = [scroller.scrollLeft, scroller.scrollTop];
  if (Math.abs(left - fromLeft) < 1 && Math.abs(top - fromTop) < 1) return;
  if (matchMedia("(prefers-reduced-motion: reduce)").matches) {
    scroller.scrollTo({ left, top, behavior: "instant" });
    return;
  }
  const start = performance.now();
  const movement: Movement = { left, top, frame: 0 };
  let [expectedLeft, expectedTop] = [fromLeft, fromTop];
  const step = (now: number) => {
    // The viewer took over, with the wheel or a finger.
    const strayed = Math.abs(scroller.scrollLeft - expectedLeft) + Math.abs(scroller.scrollTop - expectedTop);
    if (strayed > 3) {
      movements.delete(scroller);
      return;
    }
    const share = easeOut(Math.min(1, Math.max(0, now - start) / durationMs));
    scroller.scrollTo({
      left: fromLeft + (left - fromLeft) * share,
      top: fromTop + (top - fromTop) * share,
      behavior: "instant",
    });
    [expectedLeft, expectedTop] = [scroller.scrollLeft, scroller.scrollTop];
    if (share < 1) movement.frame = requestAnimationFrame(step);
    else movements.delete(scroller);
  };
  movement.frame = requestAnimationFrame(step);
  movements.set(scroller, movement);
}

/** The page itself never scrolls. */
function* scrollersAround(element: Element): Generator<Element> {
  for (let above = element.parentElement; above && above !== document.body; above = above.parentElement) {
    const isLarger = above.scrollHeight > above.clientHeight + 1 || above.scrollWidth > above.clientWidth + 1;
    if (isLarger && /auto|scroll/.test(getComputedStyle(above).overflow)) yield above;
  }
}

function within(value: number, highest: number): number {
  return Math.max(0, Math.min(highest, value));
}
