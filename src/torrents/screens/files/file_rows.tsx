import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { focusablesIn, inputMode, linesToDraw, px, useVisibleLines } from "../../../ui_kit/index.ts";
import "./file_rows.css";

interface FileRowsProps {
  readonly count: number;
  readonly rowHeight: number;
  readonly row: (index: number) => ComponentChildren;
  /** Tells the rows apart when they come and go. */
  readonly keyOf: (index: number) => string | number;
  readonly label: string;
  /** The row that a remote control begins at; null leaves the focus where it is. */
  readonly startAt?: number | null;
}

/** Rows of one height, of which only those on screen are there. It is part of what scrolls around it. */
export function FileRows({ count, rowHeight, row, keyOf, label, startAt = null }: FileRowsProps) {
  const list = useRef<HTMLUListElement>(null);
  const visible = useVisibleLines(list, { axis: "vertical", count, step: rowHeight });
  const [focused, setFocused] = useState(startAt);
  useLayoutEffect(() => {
    if (startAt === null) return;
    const row = list.current!.querySelector(`[data-place="${startAt}"]`)!;
    row.scrollIntoView({ block: "center" });
    const control = focusablesIn(row)[0] ?? focusablesIn(list.current!)[0];
    if (inputMode.peek() === "keys") control?.focus({ preventScroll: true });
  }, []);
  return (
    <ul
      ref={list}
      class="file-rows"
      aria-label={label}
      style={{ height: px(count * rowHeight) }}
      onFocusCapture={({ target }) => {
        const { place } = (target as HTMLElement).closest<HTMLElement>("[data-place]")!.dataset;
        setFocused(Number(place));
      }}
      onBlurCapture={() => setFocused(null)}
    >
      {linesToDraw(visible, focused, count).map((index) => (
        <li
          key={keyOf(index)}
          class="file-rows__row"
          data-place={index}
          aria-posinset={index + 1}
          aria-setsize={count}
          style={{ top: px(index * rowHeight), height: px(rowHeight) }}
        >
          {row(index)}
        </li>
      ))}
    </ul>
  );
}
