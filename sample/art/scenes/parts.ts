/*
 * Makes the scenery that pictures are put together from: lines across the full width as lists of
 * points, and finished shapes as SVG markup. The line makers return points in order from left to
 * right, which `ground` closes into a filled area and `heightAt` reads between. Y grows downwards,
 * so a height is subtracted to raise something. The pieces are plain strings, and whoever joins
 * them decides what covers what.
 */
import { type Canvas, circle, n, type Point, path, polygon } from "../design.ts";

/** A broken line from left to right, rougher with each halving. */
export function ridge(c: Canvas, base: number, amplitude: number, roughness = 0.52, halvings = 7): Point[] {
  // Each pass keeps the heights it has and puts one between every two neighbours, so 3 become 5,
  // then 9, and 257 after seven halvings.
  let heights = [c.random.between(-1, 1), c.random.between(-1, 1), c.random.between(-1, 1)];
  let size = 1;
  for (let step = 0; step < halvings; step++) {
    const next: number[] = [];
    for (let i = 0; i < heights.length - 1; i++) {
      // `size` shrinks by `roughness` on each pass, so early passes shape the mountains and late
      // ones only chip the edge. With the defaults a height can reach about 2.2, so the line may
      // stray from `base` by more than twice `amplitude`.
      next.push(heights[i]!, (heights[i]! + heights[i + 1]!) / 2 + c.random.between(-size, size) * 0.6);
    }
    next.push(heights.at(-1)!);
    heights = next;
    size *= roughness;
  }
  return heights.map((height, i) => [(i / (heights.length - 1)) * c.width, base - height * amplitude]);
}

/** A gentle line from left to right. */
export function swell(c: Canvas, base: number, amplitude: number, waves = 1.3): Point[] {
  const phases = [c.random.between(0, 7), c.random.between(0, 7), c.random.between(0, 7)] as const;
  return Array.from({ length: 61 }, (_, i) => {
    const t = (i / 60) * Math.PI * 2 * waves;
    // The three weights add up to 0.98, so this line stays within `amplitude` of `base`.
    const height =
      Math.sin(t + phases[0]) * 0.6 + Math.sin(t * 2.1 + phases[1]) * 0.28 + Math.sin(t * 4.3 + phases[2]) * 0.1;
    return [(i / 60) * c.width, base - height * amplitude];
  });
}

/** Everything below a line. */
export function ground(c: Canvas, line: Point[], fill: string): string {
  // The lower corners must come right first, then left; swapped, the outline would cross itself.
  return polygon([...line, [c.width, c.height], [0, c.height]], fill);
}

/**
 * Reads straight between the first point at or beyond x and the one before it, so the points must
 * run in rising x. Between [0, 10] and [10, 20], x = 4 gives 14.
 */
export function heightAt(line: Point[], x: number): number {
  const after = line.findIndex(([at]) => at >= x);
  if (after <= 0) return line[0]![1];
  const [x1, y1] = line[after - 1]!;
  const [x2, y2] = line[after]!;
  return y1 + ((x - x1) / (x2 - x1)) * (y2 - y1);
}

/**
 * Traces the right side from the tip down, two points to a tier, and mirrors it for the left.
 */
export function fir(x: number, foot: number, height: number, fill: string): string {
  const tiers = 6;
  const points: Point[] = [[x, foot - height]];
  for (let i = 1; i <= tiers; i++) {
    const y = foot - height + (height * 0.93 * i) / tiers;
    const reach = height * (0.05 + 0.19 * (i / tiers));
    points.push([x + reach, y], [x + reach * 0.45, y - height * 0.012]);
  }
  const right = [...points, [x + height * 0.025, foot] as Point];
  // The tip is dropped so that it isn't doubled, and the order reversed so that the outline climbs
  // back up from the foot.
  const left = right
    .slice(1)
    .reverse()
    .map(([px, py]): Point => [2 * x - px, py]);
  return polygon([...right, ...left], fill);
}

/** Somebody in a long coat, seen from behind. */
export function walker(x: number, foot: number, height: number, fill: string): string {
  const h = height;
  const d =
    `M${n(x - h * 0.1)} ${n(foot)}L${n(x - h * 0.075)} ${n(foot - h * 0.3)}L${n(x - h * 0.15)} ${n(foot - h * 0.3)}` +
    `Q${n(x - h * 0.15)} ${n(foot - h * 0.62)} ${n(x - h * 0.12)} ${n(foot - h * 0.76)}Q${n(x)} ${n(foot - h * 0.86)} ${n(x + h * 0.12)} ${n(foot - h * 0.76)}` +
    `Q${n(x + h * 0.15)} ${n(foot - h * 0.62)} ${n(x + h * 0.15)} ${n(foot - h * 0.3)}L${n(x + h * 0.075)} ${n(foot - h * 0.3)}L${n(x + h * 0.1)} ${n(foot)}` +
    `L${n(x + h * 0.03)} ${n(foot)}L${n(x)} ${n(foot - h * 0.26)}L${n(x - h * 0.03)} ${n(foot)}Z`;
  return path(d, fill) + circle(x, foot - h * 0.89, h * 0.085, fill);
}

/**
 * `span` is the reach of one wing, so the bird is twice as wide.
 */
export function bird(x: number, y: number, span: number, fill: string): string {
  return path(
    `M${n(x - span)} ${n(y - span * 0.25)}Q${n(x - span * 0.45)} ${n(y - span * 0.5)} ${n(x)} ${n(y)}Q${n(x + span * 0.45)} ${n(y - span * 0.5)} ${n(x + span)} ${n(y - span * 0.25)}` +
      `Q${n(x + span * 0.45)} ${n(y - span * 0.3)} ${n(x)} ${n(y + span * 0.16)}Q${n(x - span * 0.45)} ${n(y - span * 0.3)} ${n(x - span)} ${n(y - span * 0.25)}Z`,
    fill,
  );
}

/** A leafless tree: branches that fork until they are twigs. */
export function bareTree(c: Canvas, x: number, foot: number, height: number, colour: string): string {
  const strokes: string[] = [];
  const grow = (fromX: number, fromY: number, length: number, angle: number, thickness: number) => {
    const toX = fromX + Math.cos(angle) * length;
    const toY = fromY + Math.sin(angle) * length;
    strokes.push(`<path d="M${n(fromX)} ${n(fromY)}L${n(toX)} ${n(toY)}" stroke-width="${n(thickness)}"/>`);
    // Tested after the stroke is added, so the last twigs are drawn too. Thickness starts at 0.045
    // of the height and falls below 0.004 at the sixth fork, which ends the recursion.
    if (thickness < height * 0.004) return;
    const forks = c.random.next() < 0.25 ? 3 : 2;
    for (let i = 0; i < forks; i++) {
      // Two forks turn by -0.5 and 0.5 of a random spread, three by -1, 0 and 1; the second draw
      // spoils the symmetry.
      const turn = (i - (forks - 1) / 2) * c.random.between(0.5, 0.95) + c.random.between(-0.15, 0.15);
      grow(toX, toY, length * c.random.between(0.66, 0.84), angle + turn, thickness * 0.62);
    }
  };
  grow(x, foot, height * 0.28, -Math.PI / 2 + c.random.between(-0.1, 0.1), height * 0.045);
  return `<g stroke="${colour}" stroke-linecap="round" fill="none">${strokes.join("")}</g>`;
}

/** Specks all over the picture, down to a share of its height: snow, or what floats in water. */
export function specks(
  c: Canvas,
  count: number,
  depth: number,
  [least, most]: [number, number],
  fill: string,
  opacity: number,
): string {
  const { width, height, unit, random } = c;
  return Array.from({ length: count }, () =>
    circle(
      random.between(0, width),
      random.between(0, height * depth),
      unit * random.between(least, most),
      fill,
      `opacity="${opacity}"`,
    ),
  ).join("");
}

/** Light on water below a lamp, a moon or a sun: short strokes that widen towards the viewer. */
export function glitter(c: Canvas, x: number, top: number, bottom: number, spread: number, colour: string): string {
  const strokes: string[] = [];
  // Rows lie 0.5 units apart at the top and nearly 2.1 at the bottom. If `bottom` isn't below
  // `top` the loop never runs, so the division can't meet a zero.
  for (let y = top; y < bottom; y += c.unit * (0.5 + ((y - top) / (bottom - top)) * 1.6)) {
    const depth = (y - top) / (bottom - top);
    const reach = spread * (0.35 + depth * 0.9);
    for (let i = 0; i < 3; i++) {
      const width = reach * c.random.between(0.12, 0.7);
      const left = x + c.random.between(-reach, reach) * 0.6 - width / 2;
      const opacity = c.random.between(0.25, 0.85) * (1 - depth * 0.75);
      strokes.push(
        c.rect(
          colour,
          left,
          y,
          width,
          c.unit * (0.16 + depth * 0.4),
          `rx="${n(c.unit * 0.2)}" opacity="${n(opacity)}"`,
        ),
      );
    }
  }
  return strokes.join("");
}
