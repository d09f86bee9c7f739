import { useEffect, useState } from "preact/hooks";
import { NextIcon, PreviousIcon } from "../icons.ts";
import "./row_pager.css";

interface RowPagerProps {
  /** The row's scrolling element; the arrows show while the mouse is over its parent. */
  readonly scroller: { readonly current: HTMLElement | null };
  /** -1 leads back, 1 on. */
  readonly turn: (direction: number) => void;
}

/** For the mouse: arrows at the ends of a row, where there is more. */
export function RowPager({ scroller, turn }: RowPagerProps) {
  const [hasBefore, setHasBefore] = useState(false);
  const [hasAfter, setHasAfter] = useState(false);
  useEffect(() => {
    const row = scroller.current!;
    const frame = row.parentElement!;
    const look = () => {
      setHasBefore(row.scrollLeft > 1);
      setHasAfter(row.scrollLeft + row.clientWidth < row.scrollWidth - 1);
    };
    frame.addEventListener("pointerenter", look);
    row.addEventListener("scroll", look);
    return () => {
      frame.removeEventListener("pointerenter", look);
      row.removeEventListener("scroll", look);
    };
  }, [scroller]);
  return (
    <>
      {hasBefore && (
        <button type="button" class="row-pager" tabIndex={-1} aria-hidden="true" onClick={() => turn(-1)}>
          <PreviousIcon size={28} />
        </button>
      )}
      {hasAfter && (
        <button
          type="button"
          class="row-pager row-pager--next"
          tabIndex={-1}
          aria-hidden="true"
          onClick={() => turn(1)}
        >
          <NextIcon size={28} />
        </button>
      )}
    </>
  );
}
