import { boxOf, focusablesIn } from "./focusables.ts";
import { type Box, type Direction, nearestBox, nearestIndex } from "./nearest_box.ts";

/**
 * Controls that belong together, such as a row of cards: arrow keys stay inside while they can. The attribute
 * `data-focus-group` says where the focus goes when it comes in: "last" to the control that had it before, "selected"
 * to the chosen one, "nearest" to the nearest. "column" is like "last", and up and down never lead into what lies beside.
 */
const groupSelector = "[data-focus-group]";
const chosenSelector = '[aria-selected="true"],[aria-checked="true"],[aria-current]:not([aria-current="false"])';

const lastFocused = new WeakMap<Element, HTMLElement>();

/** To be told of every control that gains the focus. */
export function rememberInGroups(element: HTMLElement): void {
  let group = element.parentElement?.closest(groupSelector);
  while (group) {
    lastFocused.set(group, element);
    group = group.parentElement?.closest(groupSelector);
  }
}

/** The control that an arrow key leads to within the region, or null. */
export function controlTowards(
  from: Box,
  inside: HTMLElement | null,
  region: Element,
  direction: Direction,
): HTMLElement | null {
  let left = inside;
  let group = groupAround(inside, region);
  // The choice of a tab or a site says nothing about a column in the list below.
  let isToStart = false;
  let isInColumn = false;
  for (;;) {
    const entries = entriesOf(group)
      .filter((entry) => entry !== left)
      .flatMap((entry) => partsBelow(from, entry));
    // Across a group, a step to the side that also changes the line would feel like a jump.
    const isSideways = direction === "left" || direction === "right";
    const straightOnly = isSideways ? group !== region : isInColumn;
    const index = nearestBox(from, entries.map(boxOf), direction, straightOnly);
    if (index >= 0) return enter(entries[index]!, from, direction, isToStart);
    if (group === region) return null;
    left = group as HTMLElement;
    isInColumn ||= left.dataset.focusGroup === "column";
    isToStart ||= direction === "down" && left.dataset.focusGroup === "selected";
    from = partInside(from, boxOf(left));
    group = groupAround(left, region);
  }
}

/** Where the focus goes that is given to this control from elsewhere. */
export function entryAt(control: HTMLElement): HTMLElement {
  const group = control.closest('[data-focus-group="selected"]');
  return (group && chosenOf(focusablesIn(group))) || control;
}

function chosenOf(controls: readonly HTMLElement[]): HTMLElement | undefined {
  return controls.find((control) => control.matches(chosenSelector));
}

/** What sticks out of a group, as the tiles of a menu that opens over the page, is not in the way of leaving it. */
function partInside(box: Box, frame: Box): Box {
  const part = {
    left: Math.max(box.left, frame.left),
    top: Math.max(box.top, frame.top),
    right: Math.min(box.right, frame.right),
    bottom: Math.min(box.bottom, frame.bottom),
  };
  return part.left < part.right && part.top < part.bottom ? part : box;
}

function groupAround(element: HTMLElement | null, region: Element): Element {
  const group = element?.parentElement?.closest(groupSelector);
  return group && region.contains(group) ? group : region;
}

/** The controls and groups directly inside a group. */
function entriesOf(group: Element): HTMLElement[] {
  const entries = new Set<HTMLElement>();
  for (const control of focusablesIn(group)) {
    let entry = control;
    for (let above = groupAround(entry, group); above !== group; above = groupAround(entry, group)) {
      entry = above as HTMLElement;
    }
    entries.add(entry);
  }
  return [...entries];
}

/** A control that floats over a group, if only over its edge, has the group's parts around it. */
function partsBelow(box: Box, entry: HTMLElement): HTMLElement[] {
  if (!entry.matches(groupSelector) || sharedPart(box, boxOf(entry)) < 1 / 4) return [entry];
  return entriesOf(entry).flatMap((part) => partsBelow(box, part));
}

/** How much of the box lies in the frame: 0 to 1. */
function sharedPart(box: Box, frame: Box): number {
  const width = Math.min(box.right, frame.right) - Math.max(box.left, frame.left);
  const height = Math.min(box.bottom, frame.bottom) - Math.max(box.top, frame.top);
  const area = (box.right - box.left) * (box.bottom - box.top);
  return (Math.max(width, 0) * Math.max(height, 0)) / area;
}

function enter(entry: HTMLElement, from: Box, direction: Direction, isToStart: boolean): HTMLElement | null {
  if (!entry.matches(groupSelector)) return entry;
  const way = entry.dataset.focusGroup;
  const controls = focusablesIn(entry);
  const chosen = way === "selected" && chosenOf(controls);
  if (chosen) return chosen;
  const last = lastFocused.get(entry);
  if (way !== "nearest" && last && controls.includes(last) && isInView(last, entry)) return last;
  const entries = entriesOf(entry);
  const first = isToStart && way === "last" && entries.find((control) => isInView(control, entry));
  return enter(first || entries[nearestTo(from, entries, direction)]!, from, direction, isToStart);
}

function isInView(element: HTMLElement, group: HTMLElement): boolean {
  const box = boxOf(element);
  const frame = boxOf(group);
  return box.right > frame.left && box.left < frame.right && box.bottom > frame.top && box.top < frame.bottom;
}

function nearestTo(from: Box, entries: readonly HTMLElement[], direction: Direction): number {
  const boxes = entries.map(boxOf);
  const index = nearestBox(from, boxes, direction);
  return index >= 0 ? index : nearestIndex(from, boxes);
}
