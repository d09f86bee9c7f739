import { useCallback, useLayoutEffect, useRef, useState } from "preact/hooks";
import { zoomOf } from "../pixels.ts";

export interface LineRange {
  readonly first: number;
  /** Not included. */
  readonly end: number;
}

interface LinesOptions {
  readonly axis: "vertical" | "horizontal";
  readonly count: number;
  /** Distance from one line to the next. */
  readonly step: number;
}

const none: LineRange = { first: 0, end: 0 };

/**
 * Which lines of a long list are on screen, with one more at either end. All lines are equally large, so this takes one
 * look at the list's place, wherever it lies in what scrolls around it.
 */
export function useVisibleLines(
  list: { readonly current: HTMLElement | null },
  { axis, count, step }: LinesOptions,
): LineRange {
  const [range, setRange] = useState(none);
  const isFar = useRef(true);

  const look = useCallback(() => {
    const element = list.current;
    if (!element || count === 0) return setRange(none);
    const { left, top, bottom } = element.getBoundingClientRect();
    const zoom = zoomOf(element);
    // What stands further down the page waits until it comes near.
    isFar.current = top > innerHeight + 400 * zoom || bottom < -900 * zoom;
    if (isFar.current) return;
    const frame = visibleFrame(element);
    const [start, end] =
      axis === "vertical"
        ? [(frame.top - top) / zoom, (frame.bottom - top) / zoom]
        : [(frame.left - left) / zoom, (frame.right - left) / zoom];
    const first = clamp(Math.floor(start / step) - 1, count);
    const last = clamp(Math.ceil(end / step) + 1, count);
    setRange((before) => (before.first === first && before.end === last ? before : { first, end: last }));
  }, [list, axis, count, step]);

  useLayoutEffect(() => {
    look();
    const element = list.current!;
    let frame = 0;
    const soon = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        look();
      });
    };
    let late: ReturnType<typeof setTimeout> | undefined;
    const lookLate = () => {
      late = undefined;
      look();
    };
    const sizes = new ResizeObserver(soon);
    for (let above: HTMLElement | null = element; above; above = above.parentElement) sizes.observe(above);
    // Scrolling doesn't bubble, but it can be caught on its way down.
    const scrolled = ({ target }: Event) => {
      if (!(target instanceof Node && target.contains(element))) return;
      // It can wait until the frame is drawn, and a row that is there already only changes with its own scrolling.
      if (isFar.current) late ??= setTimeout(lookLate);
      else if (axis === "vertical" || target === element.parentElement) look();
    };
    document.addEventListener("scroll", scrolled, { capture: true, passive: true });
    // Also when it has slid in with all that is around it
    const moved = ({ target }: Event) => {
      if (target instanceof Node && target !== element && target.contains(element)) look();
    };
    document.addEventListener("animationend", moved);
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(late);
      sizes.disconnect();
      document.removeEventListener("scroll", scrolled, true);
      document.removeEventListener("animationend", moved);
    };
  }, [list, look, axis]);

  return range;
}

/** In order. The line with the focus stays, and so do those that the next key press may lead to. */
export function linesToDraw({ first, end }: LineRange, focusedLine: number | null, count: number): number[] {
  const lines = new Set<number>();
  const add = (from: number, until: number) => {
    for (let line = Math.max(0, from); line < Math.min(count, until); line++) lines.add(line);
  };
  add(first, end);
  if (focusedLine !== null) add(focusedLine - 1, focusedLine + 2);
  return [...lines].sort((a, b) => a - b);
}

/** The same for cells of which so many stand in a line. */
export function cellsToDraw(range: LineRange, focusedCell: number | null, columns: number, count: number): number[] {
  const focusedLine = focusedCell === null ? null : Math.floor(focusedCell / columns);
  return linesToDraw(range, focusedLine, Math.ceil(count / columns))
    .flatMap((line) => Array.from({ length: columns }, (_, column) => line * columns + column))
    .filter((cell) => cell < count);
}

/** What the scrolling views around the element leave to be seen. */
function visibleFrame(element: HTMLElement) {
  const frame = { left: 0, top: 0, right: innerWidth, bottom: innerHeight };
  for (let above = element.parentElement; above && above !== document.body; above = above.parentElement) {
    if (above.scrollHeight <= above.clientHeight && above.scrollWidth <= above.clientWidth) continue;
    const box = above.getBoundingClientRect();
    frame.left = Math.max(frame.left, box.left);
    frame.top = Math.max(frame.top, box.top);
    frame.right = Math.min(frame.right, box.right);
    frame.bottom = Math.min(frame.bottom, box.bottom);
  }
  return frame;
}

function clamp(line: number, count: number): number {
  return Math.max(0, Math.min(count, line));
}
