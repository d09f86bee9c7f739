export type Size = { width: number; height: number };
export type Box = Size & { left: number; top: number };
/** Left, top, right, bottom. */
export type Area = readonly [number, number, number, number];

const margin = 12;

/** How big the mini window may be in this page, in the shape of the picture. */
export function miniSize(wantedWidth: number, ratio: number, page: Size): Size {
  const widest = Math.min(page.width - 2 * margin, page.height * 0.6 * ratio, 720);
  const narrowest = Math.min(widest, 200);
  const width = Math.round(Math.min(widest, Math.max(narrowest, wantedWidth)));
  return { width, height: Math.round(width / ratio) };
}

/** As far from the nearer edges as it was before the page changed its size. */
export function inTurnedPage(box: Box, before: Size, page: Size): Box {
  const isRight = box.left + box.width / 2 > before.width / 2;
  const isBelow = box.top + box.height / 2 > before.height / 2;
  return {
    ...box,
    left: box.left + (isRight ? page.width - before.width : 0),
    top: box.top + (isBelow ? page.height - before.height : 0),
  };
}

/** The free place that is nearest to the wanted one; the wanted one, within the page, when there is none. */
export function freePlace(wanted: Box, page: Size, keepClear: readonly Area[]): Box {
  const { width, height } = wanted;
  const most = { left: page.width - width - margin, top: page.height - height - margin };
  const within = (value: number, limit: number) => Math.round(Math.max(margin, Math.min(value, limit)));
  const start = { ...wanted, left: within(wanted.left, most.left), top: within(wanted.top, most.top) };
  // A nearest free place touches the page's edge, the wanted line, or an area's edge
  const lefts = [start.left, margin, most.left];
  const tops = [start.top, margin, most.top];
  for (const [left, top, right, bottom] of keepClear) {
    lefts.push(left - width - margin, right + margin);
    tops.push(top - height - margin, bottom + margin);
  }
  const free = lefts
    .flatMap((left) => tops.map((top) => ({ width, height, left, top })))
    .filter(({ left, top }) => left >= margin && top >= margin && left <= most.left && top <= most.top)
    .filter((box) => !keepClear.some((area) => overlaps(box, area)));
  const distance = ({ left, top }: Box) => (left - start.left) ** 2 + (top - start.top) ** 2;
  return free.sort((a, b) => distance(a) - distance(b))[0] ?? start;
}

function overlaps({ left, top, width, height }: Box, area: Area): boolean {
  return left < area[2] && left + width > area[0] && top < area[3] && top + height > area[1];
}
