/*
 * Builds SVG scenes of water, coast and sky as strings. As each exported function runs, it pushes
 * fragments into `drawn` from back to front and joins them, so a later push hides what it
 * overlaps; several shapes rely on this to have their lower edges covered. The underwater scenes
 * start from the same background and light shafts and add a diver with bubbles. Coordinates derive
 * from the canvas size and `unit`, while figures drawn in their own coordinates are placed by a
 * transform or a small mapping function.
 */
import { mix } from "../colour.ts";
import { type Canvas, circle, n, type Point, path, polygon } from "../design.ts";
import { bird, glitter, ground, ridge, specks, walker } from "./parts.ts";

export function sea(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const line = h * 0.5;
  const x = w * random.between(0.42, 0.62);
  const sun = u * random.between(17, 33);
  const drawn = [c.sky(0.52), c.stars(70, 0.25), c.glow(x, line - sun * 0.3, u * 95, p.glow, 0.65)];
  // The centre is 0.42 radii above the horizon, so the sun dips 0.58 radii below it until the sea
  // rectangle covers that part.
  drawn.push(
    circle(
      x,
      line - sun * 0.42,
      sun,
      c.linear([
        [0, p.glow],
        [1, mix(p.glow, p.accent, 0.75)],
      ]),
    ),
  );
  for (let i = 0; i < 9; i++) {
    const y = line * random.between(0.25, 0.9);
    drawn.push(
      c.rect(
        mix(p.sky[1], p.glow, 0.35),
        random.between(-0.2, 0.8) * w,
        y,
        w * random.between(0.2, 0.6),
        u * random.between(0.4, 1.5),
        `rx="${n(u)}" opacity="0.28"`,
      ),
    );
  }
  // The squared term pushes the ridge down more the farther it is from the left edge, about 9.6
  // units at 0.42 of the width, so the land slopes towards open water. `Math.min` stops points
  // from sinking below the shoreline.
  const left = ridge(c, line + u, u * 13, 0.5).map(
    ([px, py]): Point => [px, Math.min(line + u, py + ((px / w) * 1.9) ** 2 * u * 15)],
  );
  drawn.push(
    polygon([...left.filter(([px]) => px < w * 0.42), [w * 0.42, line + u], [0, line + u]], mix(p.far, p.sky[2], 0.25)),
  );
  // The same slope mirrored: the distance is measured from the right edge, and the drop reaches
  // about 10.5 units at 0.62 of the width.
  const right = ridge(c, line + u, u * 10, 0.5).map(
    ([px, py]): Point => [px, Math.min(line + u, py + (((w - px) / w) * 2.2) ** 2 * u * 15)],
  );
  // The closing corners go bottom right, then bottom left, because the ridge points run from left
  // to right. Swapping them would make the outline cross itself.
  drawn.push(
    polygon([...right.filter(([px]) => px > w * 0.62), [w, line + u], [w * 0.62, line + u]], mix(p.far, p.near, 0.2)),
  );
  // The water starts at the horizon, one unit above the base of both shores, so it trims their
  // lower edges along with the sun.
  drawn.push(
    c.rect(
      c.linear([
        [0, mix(p.sky[2], p.sky[1], 0.55)],
        [0.35, p.sky[0]],
        [1, p.near],
      ]),
      0,
      line,
      w,
      h - line,
    ),
  );
  drawn.push(glitter(c, x, line + u * 0.6, h * 0.83, sun, p.glow));
  // The ship, in front of the sun.
  const size = random.between(0.16, 0.34);
  const s = u * size;
  const foot = line + s * 20;
  const ship = x + u * random.between(-14, 8);
  // Maps ship coordinates, with the origin at `foot` and negative y going up, onto the canvas.
  // Despite its name it also shapes the hull and the mast. With `s` at 0.25 units, the mast top at
  // -92 lands 23 units above `foot`.
  const sail = (points: Point[], colour: string) =>
    polygon(
      points.map(([px, py]) => [ship + px * s, foot + py * s]),
      colour,
    );
  // The two curved sails need path commands, so they apply `ship`, `foot` and `s` directly instead
  // of going through `sail`. A change to the mapping has to be made in both places.
  drawn.push(
    sail(
      [
        [-34, -10],
        [36, -10],
        [26, 6],
        [-24, 6],
      ],
      p.near,
    ),
    sail(
      [
        [0, -92],
        [2, -92],
        [2, -8],
        [0, -8],
      ],
      p.near,
    ),
    path(
      `M${n(ship - 3 * s)} ${n(foot - 88 * s)}Q${n(ship - 40 * s)} ${n(foot - 50 * s)} ${n(ship - 33 * s)} ${n(foot - 18 * s)}H${n(ship - 3 * s)}Z`,
      p.near,
    ),
    path(
      `M${n(ship + 5 * s)} ${n(foot - 82 * s)}Q${n(ship + 36 * s)} ${n(foot - 46 * s)} ${n(ship + 35 * s)} ${n(foot - 18 * s)}H${n(ship + 5 * s)}Z`,
      mix(p.near, p.accent, 0.35),
    ),
  );
  // The streak begins at `foot + s * 6`, exactly where the hull ends, and so ties the ship to the
  // water.
  drawn.push(c.rect(p.near, ship - s * 40, foot + s * 6, s * 80, u * 0.7, 'rx="4" opacity="0.5"'));
  for (let i = 0; i < 6; i++)
    drawn.push(bird(x + u * (13 + i * 4.4), line - u * (29 + (i % 3) * 3.5), u * 1.5, p.near));
  return drawn.join("");
}

export function lighthouse(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const line = h * 0.6;
  const x = w * 0.66;
  const foot = h * 0.56;
  const top = foot - u * (c.isTall ? 48 : 40);
  const drawn = [c.sky(0.62), c.stars(130, 0.5)];
  for (let i = 0; i < 12; i++)
    drawn.push(
      c.rect(
        mix(p.sky[1], p.sky[2], 0.5),
        random.between(-0.3, 0.9) * w,
        h * random.between(0.2, 0.56),
        w * random.between(0.25, 0.7),
        u * random.between(0.8, 3),
        `rx="${n(u * 1.5)}" opacity="0.2"`,
      ),
    );
  // A triangle with its tip at the lamp that ends 1.3 widths away, beyond either canvas edge. Its
  // far side is 14 + 2 * `spread` units tall, 46 for a spread of 16, and its middle lies 9 units
  // above the lamp. The gradient is reversed for the left beam so that the strong end stays at the
  // lamp.
  const beam = (direction: 1 | -1, spread: number, strength: number) =>
    polygon(
      [
        [x, top],
        [x + direction * w * 1.3, top - u * (16 + spread)],
        [x + direction * w * 1.3, top + u * (spread - 2)],
      ],
      c.linear(
        [
          [0, p.glow, strength],
          [1, p.glow, 0],
        ],
        direction === 1 ? [0, 0, 0.8, 0] : [1, 0, 0.2, 0],
      ),
    );
  // The two left beams share a tip, and the narrower one on top gives the light a brighter core.
  drawn.push(beam(-1, 16, 0.85), beam(-1, 8, 0.5), beam(1, 12, 0.5));
  drawn.push(
    c.rect(
      c.linear([
        [0, mix(p.sky[1], p.sky[2], 0.45)],
        [0.4, p.sky[0]],
        [1, p.near],
      ]),
      0,
      line,
      w,
      h - line,
    ),
  );
  drawn.push(glitter(c, w * 0.24, line + u, h * 0.84, u * 15, p.glow));
  // Left of 0.34 of the width the land drops to the canvas bottom, leaving open sea. From there to
  // 0.54 the cliff rises: the added depth is 36 units at 0.34, about 12.7 at 0.44 and 0 from 0.54
  // on. `Math.max` is essential, since a negative number raised to 1.5 is NaN.
  const cliff = ridge(c, foot, u * 5, 0.55, 6).map(
    ([px, py]): Point => [px, px < w * 0.34 ? h : py + Math.max(0, (w * 0.54 - px) / (w * 0.2)) ** 1.5 * u * 36],
  );
  drawn.push(
    ground(
      c,
      cliff,
      c.linear([
        [0, mix(p.near, p.far, 0.35)],
        [0.5, p.near],
      ]),
    ),
  );
  // Draws one band of the tower between two shares of its height, 0 being the base 4 units below
  // `foot` and 1 the level 3 units under the lamp. The half width shrinks from 4.6 to 2.9 units
  // along the way, so bands that share a boundary fit together in one taper.
  const tower = (from: number, to: number, colour: string) => {
    const half = (share: number) => u * (4.6 - 1.7 * share);
    const y = (share: number) => foot + u * 4 - (foot + u * 4 - top - u * 3) * share;
    return polygon(
      [
        [x - half(from), y(from)],
        [x + half(from), y(from)],
        [x + half(to), y(to)],
        [x - half(to), y(to)],
      ],
      colour,
    );
  };
  const light = mix(p.paper, p.sky[1], 0.32);
  for (let i = 0; i < 5; i++) drawn.push(tower(i / 5, (i + 1) / 5, i % 2 ? light : mix(p.accent, p.near, 0.2)));
  drawn.push(
    polygon(
      [
        [x, top],
        [x + u * 5, top],
        [x + u * 5, foot + u * 4],
        [x + u * 1, foot + u * 4],
      ],
      p.near,
      'opacity="0.42"',
    ),
  );
  drawn.push(
    c.rect(p.near, x - u * 4.2, top + u * 2.4, u * 8.4, u * 1.2),
    c.rect(p.glow, x - u * 2, top - u * 2.4, u * 4, u * 4.8),
  );
  // The roof sits on the lamp room, and the glow and white disc follow so that the light shines
  // over both.
  drawn.push(
    polygon(
      [
        [x - u * 3, top - u * 2.3],
        [x, top - u * 6],
        [x + u * 3, top - u * 2.3],
      ],
      p.near,
    ),
    c.glow(x, top, u * 20, p.glow, 1),
    circle(x, top, u * 1.7, "#ffffff"),
  );
  // The walls reach 5 units below `foot`, which sinks the house into the uneven ground. The roof
  // peak is centred at 9 + 11 / 2 = 14.5 units and overhangs by one unit on each side.
  drawn.push(
    c.rect(p.near, x + u * 9, foot - u * 4, u * 11, u * 9),
    polygon(
      [
        [x + u * 8, foot - u * 4],
        [x + u * 14.5, foot - u * 9],
        [x + u * 21, foot - u * 4],
      ],
      p.near,
    ),
    c.rect(p.glow, x + u * 13, foot - u * 2, u * 1.7, u * 2.2),
  );
  for (let i = 0; i < 5; i++) drawn.push(bird(w * 0.2 + i * u * 6, h * 0.4 + (i % 2) * u * 4, u * 1.8, p.near));
  return drawn.join("");
}

/**
 * Shafts of light share one fading gradient but differ in opacity. Each leans away from the centre
 * in proportion to its distance from it: one at 0.1 of the width shifts left by 0.36 of the width,
 * one at the centre falls straight. At the bottom a shaft is four times as wide as at the top.
 */
function rays(c: Canvas): string {
  const { width: w, height: h, colours: p, random } = c;
  const fill = c.linear([
    [0, p.glow, 0.42],
    [1, p.glow, 0],
  ]);
  return Array.from({ length: 9 }, () => {
    const x = random.between(0.1, 0.9) * w;
    const lean = (x - w * 0.5) * 0.9;
    const wide = random.between(0.02, 0.09) * w;
    return polygon(
      [
        [x, -10],
        [x + wide, -10],
        [x + wide * 3 + lean, h * 0.8],
        [x - wide + lean, h * 0.8],
      ],
      fill,
      `opacity="${n(random.between(0.3, 0.9))}"`,
    );
  }).join("");
}

/**
 * This fills the background, so it has to be the first fragment of a scene; anything pushed before
 * it would be hidden.
 */
const water = (c: Canvas) =>
  c.rect(
    c.linear([
      [0, mix(c.colours.sky[2], c.colours.glow, 0.35)],
      [0.28, c.colours.sky[2]],
      [0.6, c.colours.sky[1]],
      [1, c.colours.near],
    ]),
  );

/**
 * Bubbles rise 3.1 units apart and sway with a sine of their index, so a trail of nine climbs 24.8
 * units. The radius cycles through 0.35, 0.6, 0.85 and 1.1 units without using `random`.
 */
function bubbles(c: Canvas, x: number, bottom: number, count: number): string {
  return Array.from({ length: count }, (_, i) => {
    const at = [x + Math.sin(i * 1.7) * c.unit * 1.8, bottom - i * c.unit * 3.1] as const;
    return circle(
      at[0],
      at[1],
      c.unit * (0.35 + (i % 4) * 0.25),
      "none",
      `stroke="${c.colours.glow}" stroke-width="${n(c.unit * 0.16)}" opacity="0.8"`,
    );
  }).join("");
}

/**
 * The transforms apply from right to left: scale, tilt, then move. `x` and `y` therefore stay in
 * canvas units whatever the size. The body spans about 161 path units from fins to head, so the
 * diver is roughly 1.6 times `size` long.
 */
function diver(x: number, y: number, size: number, colour: string): string {
  return (
    `<g transform="translate(${n(x)} ${n(y)}) rotate(-18) scale(${n(size / 100)})">` +
    path(
      "M-14 -8C-2 -16 18 -14 26 -6C40 -10 54 -8 62 -2L60 6C44 8 30 8 20 8L-10 10C-28 14 -44 20 -58 20L-84 30L-80 16L-56 10C-42 4 -26 -2 -14 -8Z",
      colour,
    ) +
    path("M20 4L6 26L-2 30L8 4Z", colour) +
    path("M-10 -12H14V-22H-10Z", colour) +
    circle(66, -4, 11, colour) +
    "</g>"
  );
}

export function deep(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p } = c;
  const drawn = [water(c), c.glow(w * 0.5, 0, u * 90, p.glow, 0.8), rays(c)];
  // The whale's outline is about 1000 path units long, from -452 to 544, so this factor makes it
  // fill some 0.94 of a tall canvas's width, or 0.56 otherwise, before the tilt.
  const s = (w / 1000) * (c.isTall ? 0.94 : 0.56);
  const whale = c.linear([
    [0, mix(p.far, p.sky[2], 0.12)],
    [1, p.near],
  ]);
  // Belly, throat lines, fins and eye follow the body inside one group, so they share its tilt and
  // scale and stay in place when the whale is moved.
  drawn.push(
    `<g transform="translate(${n(w * (c.isTall ? 0.5 : 0.56))} ${n(h * 0.44)}) rotate(-9) scale(${n(s)})">` +
      path(
        "M-452 26C-420 -70 -300 -132 -140 -134C60 -136 190 -74 300 -16C350 8 396 6 424 -22C440 -62 474 -94 520 -104C512 -70 500 -46 478 -24C508 -14 532 4 544 34C498 34 462 24 436 10C400 42 340 58 270 62C140 116 -40 150 -210 130C-330 116 -430 84 -452 26Z",
        whale,
      ) +
      path(
        "M-448 40C-380 62 -300 58 -214 44C-160 76 -100 128 -40 134C-100 146 -170 136 -210 130C-330 116 -430 84 -448 40Z",
        mix(p.sky[2], p.far, 0.35),
        'opacity="0.6"',
      ) +
      Array.from({ length: 7 }, (_, i) =>
        path(
          `M${-420 + i * 14} ${54 + i * 5}Q${-300 + i * 10} ${86 + i * 6} ${-190 + i * 12} ${66 + i * 10}`,
          "none",
          `stroke="${p.near}" stroke-width="3" opacity="0.4"`,
        ),
      ).join("") +
      path("M-150 72C-130 130 -84 196 -10 226C-14 168 -40 110 -84 68Z", p.near) +
      path("M150 -92C176 -120 206 -128 232 -126C222 -104 222 -84 232 -58Z", p.near) +
      circle(-316, 26, 8, p.glow, 'opacity="0.85"') +
      "</g>",
  );
  drawn.push(
    c.glow(w * 0.27, h * 0.63, u * 16, p.glow, 0.9),
    diver(w * 0.25, h * 0.64, u * 15, p.near),
    bubbles(c, w * 0.3, h * 0.6, 9),
  );
  drawn.push(specks(c, 70, 1, [0.1, 0.4], p.glow, 0.4), ground(c, ridge(c, h * 0.86, u * 9), p.near));
  return drawn.join("");
}

/** A drowned hall of arches and shelves. */
export function sunken(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const drawn = [water(c), c.glow(w * 0.5, h * 0.1, u * 95, p.glow, 0.8), rays(c)];
  // Four walls are drawn from back to front, each with a larger opening than the one before: the
  // half width grows from 0.13 to 0.38 of the canvas, so farther arches show through nearer ones.
  for (let i = 0; i < 4; i++) {
    const depth = i / 3;
    const colour = mix(mix(p.sky[2], p.sky[1], 0.5), p.near, 0.1 + depth * 0.9);
    const half = w * (0.13 + depth * 0.25);
    const top = h * (0.32 - depth * 0.15);
    const floor = h * (0.6 + depth * 0.1);
    const spring = top + half * 0.95;
    // The rectangle and the arch form a single path, and the even-odd rule turns the arch into a
    // hole. `spring` is the height at which the straight sides give way to the half circle.
    drawn.push(
      path(
        `M0 0H${n(w)}V${n(h)}H0ZM${n(w / 2 - half)} ${n(floor)}V${n(spring)}A${n(half)} ${n(half)} 0 0 1 ${n(w / 2 + half)} ${n(spring)}V${n(floor)}Z`,
        colour,
        'fill-rule="evenodd" opacity="0.93"',
      ),
    );
    if (i === 0 || i === 3) continue;
    // This is the half width of the next, nearer opening. Books are placed between the two edges,
    // where the coming wall leaves this one in view: for `i` = 1, from about 0.213 to 0.297 of the
    // width.
    const next = w * (0.13 + ((i + 1) / 3) * 0.25);
    for (const side of [-1, 1]) {
      for (let shelf = 0; shelf < 7; shelf++) {
        const y = spring + shelf * u * (4.5 + depth * 4);
        if (y > floor - u * 4) break;
        let x = half + u * 0.6;
        while (x < next - u) {
          const wide = u * random.between(0.5, 1.4) * (0.6 + depth);
          const tall = u * random.between(2.4, 3.8) * (0.6 + depth);
          // `x` counts outwards from the centre line. Rectangles are placed by their left edge, so
          // on the left side the book's own width has to be subtracted as well.
          const left = side === 1 ? w / 2 + x : w / 2 - x - wide;
          drawn.push(
            c.rect(mix(colour, random.pick([p.accent, p.glow, p.sky[2]]), 0.3), left, y - tall, wide * 0.85, tall),
          );
          x += wide;
        }
      }
    }
  }
  for (let i = 0; i < 10; i++) {
    const [x, y] = [w * random.between(0.24, 0.76), h * random.between(0.24, 0.62)];
    // An open book with its spine at the local origin: both pages start and end there, and the
    // rotation turns them around it.
    drawn.push(
      `<g transform="translate(${n(x)} ${n(y)}) rotate(${n(random.between(-50, 50))})">${path(`M0 0Q${n(-u * 2.5)} ${n(-u * 1.6)} ${n(-u * 5)} 0V${n(u * 3)}Q${n(-u * 2.5)} ${n(u * 1.4)} 0 ${n(u * 3)}Q${n(u * 2.5)} ${n(u * 1.4)} ${n(u * 5)} ${n(u * 3)}V0Q${n(u * 2.5)} ${n(-u * 1.6)} 0 0Z`, p.paper, 'opacity="0.75"')}</g>`,
    );
  }
  drawn.push(
    c.glow(w * 0.5, h * 0.44, u * 20, p.glow, 0.8),
    diver(w * 0.47, h * 0.46, u * 24, p.near),
    bubbles(c, w * 0.56, h * 0.4, 9),
  );
  return drawn.join("");
}

export function bridge(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p } = c;
  const deck = h * 0.5;
  const drawn = [c.sky(0.6), c.glow(w * 0.5, h * 0.36, u * 80, p.glow, 0.8), circle(w * 0.5, h * 0.34, u * 11, p.glow)];
  drawn.push(
    ground(c, ridge(c, h * 0.52, u * 11), mix(p.sky[2], p.far, 0.5)),
    c.mist(h * 0.4, h * 0.62, p.sky[2], 0.8),
  );
  const iron = mix(p.near, p.far, 0.15);
  const span = w / (c.isTall ? 2 : 4);
  const arches: string[] = [];
  // Starting half a span to the left and running past the right edge cuts partial arches at both
  // sides, so the bridge seems to continue. Insets of 3 units at each arch leave piers 6 units
  // wide.
  for (let x = -span / 2; x < w + span; x += span) {
    const foot = h * 0.66;
    arches.push(
      `M${n(x + u * 3)} ${n(foot)}V${n(deck + span * 0.42)}A${n(span / 2 - u * 3)} ${n(span / 2 - u * 7)} 0 0 1 ${n(x + span - u * 3)} ${n(deck + span * 0.42)}V${n(foot)}Z`,
    );
  }
  // Even-odd filling makes the arches holes in the wall. Their feet share its lower edge at 0.66
  // of the height, so the openings reach the bottom.
  drawn.push(path(`M0 ${n(deck)}H${n(w)}V${n(h * 0.66)}H0Z${arches.join("")}`, iron, 'fill-rule="evenodd"'));
  drawn.push(c.rect(iron, 0, deck - u * 0.9, w, u * 2.2));
  for (let x = 0; x < w; x += u * 2.4) drawn.push(c.rect(iron, x, deck - u * 4.2, u * 0.35, u * 4));
  drawn.push(c.rect(iron, 0, deck - u * 4.5, w, u * 0.6));
  for (let x = u * 6; x < w; x += span / 2)
    drawn.push(
      c.rect(iron, x, deck - u * 13, u * 0.7, u * 12),
      c.glow(x, deck - u * 14, u * 9, p.accent, 0.7),
      circle(x, deck - u * 14, u * 1.1, p.glow),
    );
  drawn.push(walker(w * 0.38, deck - u * 0.6, u * 11, p.near), walker(w * 0.64, deck - u * 0.6, u * 10.4, p.near));
  // The river starts at 0.655 of the height, just above the foot of the piers, and so hides their
  // lower edge. The mist then softens the line.
  drawn.push(
    c.rect(
      c.linear([
        [0, mix(p.sky[2], p.far, 0.4)],
        [0.4, p.far],
        [1, p.near],
      ]),
      0,
      h * 0.655,
      w,
      h * 0.4,
    ),
    glitter(c, w * 0.5, h * 0.665, h * 0.86, u * 17, p.glow),
    c.mist(h * 0.56, h * 0.67, p.sky[2], 0.55),
  );
  drawn.push(specks(c, 160, 0.9, [0.12, 0.5], "#ffffff", 0.75));
  return drawn.join("");
}

export function flight(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const drawn = [
    c.sky(0.66),
    c.stars(110, 0.35),
    c.glow(w * 0.62, h * 0.46, u * 95, p.glow, 0.9),
    circle(w * 0.62, h * 0.46, u * 21, p.glow),
  ];
  for (let i = 0; i < 6; i++) {
    const depth = i / 5;
    const base = h * (0.54 + depth * 0.23);
    // The power 0.8 darkens the first steps faster than a straight scale would: a depth of 0.2
    // gives a share of about 0.28.
    const colour = mix(mix(p.sky[2], p.paper, 0.35), p.near, depth ** 0.8);
    const shade = mix(colour, p.near, 0.35);
    const puffs: string[] = [];
    for (let x = -u * 10; x < w + u * 10; x += u * random.between(4, 9))
      puffs.push(circle(x, base + u * random.between(-2, 3), u * random.between(5, 12), colour));
    // Opacity is set on the group, so overlapping puffs blend as one shape rather than showing
    // each overlap. The rectangle begins 3 units below `base`, as high as the lowest point of even
    // the smallest, highest puff, which joins the bank below its crest.
    drawn.push(
      `<g opacity="${n(0.85 + depth * 0.15)}">${puffs.join("")}</g>`,
      c.rect(
        c.linear([
          [0, colour],
          [1, shade],
        ]),
        0,
        base + u * 3,
        w,
        h,
      ),
    );
  }
  const [x, y] = [w * 0.42, h * 0.3];
  // The trail widens to 3 units at its far end while fading to nothing. It falls 33 units over 65,
  // about 27 degrees, matching the aircraft's rotation; change one and the other must follow.
  drawn.push(
    polygon(
      [
        [x - u * 5, y + u * 2],
        [x - u * 70, y + u * 35],
        [x - u * 70, y + u * 32],
      ],
      c.linear(
        [
          [0, p.paper, 0],
          [1, p.paper, 0.8],
        ],
        [0, 0, 1, 0],
      ),
    ),
  );
  drawn.push(
    `<g transform="translate(${n(x)} ${n(y)}) rotate(-27) scale(${n(u * 0.3)})">` +
      path("M-50 -4C-20 -8 30 -8 48 -4C56 -2 62 0 62 2C60 6 52 8 40 8L-46 6C-54 4 -56 0 -50 -4Z", p.near) +
      path(
        "M10 0L-30 46L-18 46L28 4ZM8 -4L-16 -34L-8 -34L24 -5ZM-44 -2L-62 -26L-52 -26L-30 -4ZM-44 4L-58 16L-52 16L-34 5Z",
        p.near,
      ) +
      "</g>",
  );
  return drawn.join("");
}
