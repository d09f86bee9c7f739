/*
 * Draws a long grid by placing cells absolutely inside a box that has the full height of all
 * lines. The measured width gives the columns, these give the number of lines, and the visible
 * range of lines decides which cells are made. Finished cells are kept until the items or the
 * arrangement change. The focused cell is tracked by key, both in the component and in a map that
 * outlives it.
 */
import type { ComponentChildren, VNode } from "preact";
import { useRef, useState } from "preact/hooks";
import { px } from "../pixels.ts";
import { useMeasuredWidth } from "./measured_width.ts";
import { usePlaceKey } from "./page_place.tsx";
import { cellsToDraw, useVisibleLines } from "./visible_lines.ts";

/** In logical pixels. */
export interface CellLayout {
  readonly columns: number;
  readonly height: number;
  readonly gap: number;
}

interface LongListProps<T> {
  readonly items: readonly T[];
  readonly keyOf: (item: T) => string;
  readonly layout: (width: number) => CellLayout;
  /** Fills the cell that it is given. What changes in it comes from signals. */
  readonly draw: (item: T) => ComponentChildren;
  /** Names the list on its page, where the viewer finds the focus again. */
  readonly viewKey: string;
  readonly label?: string;
}

/**
 * Key of the last focused cell for each place. It belongs to the module, so a list that is mounted
 * again can start from it.
 */
const lastFocused = new Map<string, string>();

/** Equal cells in columns, part of what scrolls around them. Only those on screen exist, so there may be thousands. */
export function LongList<T>({ items, keyOf, layout, draw, viewKey, label }: LongListProps<T>) {
  const list = useRef<HTMLDivElement>(null);
  const width = useMeasuredWidth(list);
  const { columns, height, gap } = layout(width);
  const lines = Math.ceil(items.length / columns);
  const step = height + gap;
  // Before the width is known the count is 0, so no cells are laid out for a wrong width.
  const range = useVisibleLines(list, { axis: "vertical", count: width > 0 ? lines : 0, step });
  const place = usePlaceKey(viewKey);
  const [focusedKey, setFocusedKey] = useState(() => lastFocused.get(place) ?? null);
  // Looked up by key at each drawing, so the focus follows an item that moved; one that is gone
  // gives -1.
  const focusedIndex = focusedKey === null ? -1 : items.findIndex((item) => keyOf(item) === focusedKey);

  // Scrolling draws new cells only
  const kept = useRef({ items, layout: "", cells: new Map<number, VNode>() });
  const arrangement = `${columns} ${width} ${height}`;
  // Items are compared by identity: an array changed in place would keep showing its old cells.
  if (kept.current.items !== items || kept.current.layout !== arrangement) {
    kept.current = { items, layout: arrangement, cells: new Map() };
  }
  const cellAt = (index: number): VNode => {
    const { cells } = kept.current;
    let cell = cells.get(index);
    // Preact skips a node that is the same object as last time, which is why changes inside a cell
    // have to come from signals.
    if (!cell) cells.set(index, (cell = makeCell(index)));
    return cell;
  };
  const makeCell = (index: number) => {
    const item = items[index]!;
    const cellWidth = (width - gap * (columns - 1)) / columns;
    const place = { left: px((index % columns) * (cellWidth + gap)), top: px(Math.floor(index / columns) * step) };
    const key = keyOf(item);
    return (
      <div
        key={key}
        data-key={key}
        style={{ position: "absolute", contain: "layout", ...place, width: px(cellWidth), height: px(height) }}
      >
        {draw(item)}
      </div>
    );
  };

  // Passed on beside the visible range, as removing the element that has the focus would lose it.
  const focusedCell = width > 0 && focusedIndex >= 0 ? focusedIndex : null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: its entries are buttons
    <div
      ref={list}
      role="group"
      aria-label={label}
      data-key={viewKey}
      style={{ position: "relative", height: px(Math.max(0, lines * step - gap)) }}
      onFocusCapture={({ target }) => {
        const cell = (target as HTMLElement).closest<HTMLElement>("[data-key]")?.dataset.key;
        if (cell === undefined) return;
        // Blur clears only the state, not this entry, so the place is still remembered after the
        // focus has left.
        lastFocused.set(place, cell);
        setFocusedKey(cell);
      }}
      onBlurCapture={() => setFocusedKey(null)}
    >
      {cellsToDraw(range, focusedCell, columns, items.length).map(cellAt)}
    </div>
  );
}
