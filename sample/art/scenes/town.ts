/*
 * Builds SVG scenes as strings. Each exported function takes a `Canvas`, collects fragments in
 * `drawn` and returns them joined, so push order is stacking order: sky and glow first, nearest
 * shapes last. Positions come from `width`, `height` and `unit`, and colours from the canvas
 * palette. The scenes take numbers from the canvas's `random` as they go, so an added, skipped or
 * moved draw changes which number each later shape receives. The small figure helpers return
 * fragments for `window` to place and push nothing themselves.
 */
import { mix } from "../colour.ts";
import { type Canvas, circle, n, type Point, path, polygon } from "../design.ts";
import { bird, ground, ridge, walker } from "./parts.ts";

export function city(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const sun = u * 34;
  const [sx, sy] = [w * 0.5, h * 0.36];
  const drawn = [c.sky(0.7), c.stars(80, 0.3), c.glow(sx, sy, u * 100, p.sky[2], 0.7)];
  // Bars cross the lower half of the sun and thicken downwards. The first starts 0.05 radii below
  // the centre and is 0.012 radii thick; the last starts at 0.05 + 7 * 0.13 = 0.96 and is 0.075
  // thick, so it reaches just past the bottom edge.
  const stripes = Array.from({ length: 8 }, (_, i) => {
    const y = sy + sun * (0.05 + i * 0.13);
    return c.rect("#000", sx - sun, y, sun * 2, sun * (0.012 + i * 0.009));
  }).join("");
  // White areas of an SVG mask keep what they cover and black areas hide it, so the bars become
  // gaps through which the sky and glow behind the sun show.
  const mask = c.define((id) => `<mask id="${id}">${c.rect("#fff")}${stripes}</mask>`);
  drawn.push(
    circle(
      sx,
      sy,
      sun,
      c.linear([
        [0, p.glow],
        [0.5, p.sky[2]],
        [1, p.sky[1]],
      ]),
      `mask="${mask}"`,
    ),
  );
  // Layers run from the farthest to the nearest, with `depth` going from 0 to 1. Nearer layers
  // stand lower, are built of wider blocks and take more of `p.near`, from a share of 0.25 up to
  // 1.
  for (let layer = 0; layer < 4; layer++) {
    const depth = layer / 3;
    const colour = mix(mix(p.sky[1], p.sky[2], 0.25), p.near, 0.25 + depth * 0.75);
    let x = -u * 4;
    // Panes are gathered by lamp colour and opacity, then written as one path per group. Three
    // lamp colours and three opacities give at most nine paths for a layer, instead of an element
    // for each lit window.
    const panes = new Map<string, string[]>();
    while (x < w) {
      const wide = u * random.between(6, 13) * (0.75 + depth * 0.7);
      // This is 1 when the tower is centred on the canvas and 0 when its middle lies on either
      // edge. A tower centred at a quarter of the width gets 1 - 0.25 * 2 = 0.5.
      const middle = 1 - Math.abs((x + wide / 2) / w - 0.5) * 2;
      // A smaller y is higher. Towards the centre the height factor drops from 1.35 to 1.15 in the
      // back layer but to 0.55 in the front one, so near towers dip in the middle and leave the
      // sun in view.
      const top = h * (0.44 + depth * 0.13) - u * random.between(4, 26) * (1.35 - middle * (0.2 + depth * 0.6));
      drawn.push(
        c.rect(
          c.linear([
            [0, colour],
            [0.7, mix(colour, p.near, 0.4)],
          ]),
          x,
          top,
          wide,
          h - top,
        ),
      );
      // The mast starts 4 to 11 units above the roof and is 12 long, so its lower end is inside
      // the tower whatever height is drawn, and no gap can open.
      if (random.next() < 0.35)
        drawn.push(c.rect(colour, x + wide * 0.45, top - u * random.between(4, 11), u * 0.4, u * 12));
      const lamp = random.pick([p.glow, p.accent, p.glow, p.sky[2]]);
      const cell = u * (1.3 + depth * 1.1);
      // The column limit keeps panes within the wall: one begins more than a cell before the right
      // edge and is only 0.62 cells wide. Rows stop at 0.8 of the canvas height.
      for (let wy = top + cell; wy < h * 0.8; wy += cell * 1.6) {
        for (let wx = x + cell * 0.7; wx < x + wide - cell; wx += cell * 1.25) {
          if (random.next() >= 0.34) continue;
          // The space is the separator that the loop over `panes` splits on, so palette colours
          // must not contain one. A colour such as "rgb(1, 2, 3)" would break the split.
          const key = `${lamp} ${random.pick([0.4, 0.65, 0.92])}`;
          const pane = `M${n(wx)} ${n(wy)}h${n(cell * 0.62)}v${n(cell * 0.85)}h${n(-cell * 0.62)}z`;
          panes.set(key, [...(panes.get(key) ?? []), pane]);
        }
      }
      // Signs belong to the third layer alone and straddle the tower's right edge, from 1.2 units
      // inside to 1.4 outside. The next tower is drawn later and may cover part of one.
      if (layer === 2 && random.next() < 0.4) {
        const sign = random.pick([p.accent, p.sky[2]]);
        drawn.push(
          c.glow(x + wide, top + u * 15, u * 13, sign, 0.6),
          c.rect(sign, x + wide - u * 1.2, top + u * 8, u * 2.6, u * 14, `rx="${n(u * 0.5)}"`),
        );
      }
      // A negative step overlaps neighbours and a positive one leaves a slit. Even the narrowest
      // tower is 4.5 units wide, so `x` still advances by at least 3.5 and the loop ends.
      x += wide + u * random.between(-1, 2);
    }
    // Panes go down after all towers of their layer but before the mist and the next layer, which
    // can therefore cover them. Opacity also grows with depth: a 0.92 pane ends near 0.41 at the
    // back and 0.87 in front.
    for (const [key, all] of panes) {
      const [lamp, light] = key.split(" ") as [string, string];
      drawn.push(path(all.join(""), lamp, `opacity="${n(Number(light) * (0.45 + depth * 0.5))}"`));
    }
    if (layer < 3) drawn.push(c.mist(h * 0.35, h * 0.72, p.sky[2], 0.13));
  }
  // All streaks share one path and one stroke. They lean left as they fall, so the starting points
  // extend a tenth of the width beyond the right edge.
  const rain = Array.from({ length: 130 }, () => {
    const [x, y] = [random.between(0, w * 1.1), random.between(0, h)];
    const long = u * random.between(3, 9);
    return `M${n(x)} ${n(y)}l${n(-long * 0.16)} ${n(long)}`;
  }).join("");
  drawn.push(path(rain, "none", `stroke="${p.glow}" stroke-width="${n(u * 0.13)}" opacity="0.35"`));
  return drawn.join("");
}

/** A façade at night; every window has its own evening. */
export function window(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const wall = mix(p.sky[0], p.near, 0.35);
  const drawn = [
    c.rect(
      c.linear([
        [0, mix(wall, p.sky[1], 0.25)],
        [1, wall],
      ]),
    ),
  ];
  // The column count fixes the cell size, and rows follow from it at 1.12 cells each. Rounding up
  // lets the last row run off the bottom rather than leave bare wall: a 600 by 400 canvas with six
  // columns has 100-wide cells and 3.57, thus 4, rows.
  const columns = c.isTall ? 3 : 6;
  const size = w / columns;
  const rows = Math.ceil(h / (size * 1.12));
  // Bricks measure 7 by 2.6 units on a pitch of 8 by 3.4, which leaves the joints. Only draws
  // below 0.16 are painted, faintly, so the texture stays sparse.
  for (let y = 0; y < h; y += u * 3.4) {
    for (let x = ((y / u / 3.4) % 2) * u * 4; x < w; x += u * 8)
      if (random.next() < 0.16) drawn.push(c.rect(p.sky[1], x, y, u * 7, u * 2.6, 'opacity="0.12"'));
  }
  const lights = [p.glow, p.accent, p.sky[2], mix(p.glow, p.accent, 0.45), mix(p.sky[2], p.paper, 0.45)];
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      // The side margins of 0.17 plus the 0.66 opening add up to one cell, which centres the
      // window in its column.
      const [x, y] = [column * size + size * 0.17, row * size * 1.12 + size * 0.14];
      const [wide, tall] = [size * 0.66, size * 0.82];
      const light = random.pick(lights);
      const lit = random.next() < 0.82;
      const room = lit
        ? c.linear([
            [0, mix(light, p.paper, 0.35)],
            [1, mix(light, p.near, 0.22)],
          ])
        : mix(p.far, p.near, 0.5);
      // The glow has to precede the frame and the room, which cover its middle and leave only the
      // light spilling onto the wall.
      if (lit) drawn.push(c.glow(x + wide / 2, y + tall / 2, size * 0.85, light, 0.3));
      const frame = mix(p.paper, p.sky[0], 0.28);
      // The frame is a full rectangle 1.2 units larger on each side; the room painted over it
      // leaves just the border visible.
      drawn.push(c.rect(frame, x - u * 1.2, y - u * 1.2, wide + u * 2.4, tall + u * 2.4));
      const inside: string[] = [c.rect(room, x, y, wide, tall)];
      const shade = mix(p.near, light, 0.12);
      // Values 0 and 1 both give a single figure, 2 gives a pair, 3 a plant with a hanging lamp, 4
      // a cat and 5 a blind. Only the blind ignores `lit`, so a dark window with another value
      // stays empty.
      const kind = random.integer(0, 5);
      const foot = y + tall;
      if (lit && kind <= 1) inside.push(bust(x + wide * random.between(0.3, 0.7), foot, wide * 0.62, shade));
      if (lit && kind === 2)
        inside.push(bust(x + wide * 0.29, foot, wide * 0.5, shade), bust(x + wide * 0.72, foot, wide * 0.55, shade));
      if (lit && kind === 3)
        inside.push(
          plant(c, x + wide * 0.7, foot, wide * 0.5, shade),
          c.rect(shade, x + wide * 0.12, y, u * 0.3, tall * 0.2),
          polygon(
            [
              [x + wide * 0.02, y + tall * 0.34],
              [x + wide * 0.26, y + tall * 0.34],
              [x + wide * 0.19, y + tall * 0.18],
              [x + wide * 0.09, y + tall * 0.18],
            ],
            shade,
          ),
        );
      if (lit && kind === 4) inside.push(cat(x + wide * 0.5, foot, wide * 0.42, shade));
      // Slats are 0.045 of the height thick on a pitch of 0.07, leaving gaps between them. The
      // ninth ends at 8 * 0.07 + 0.045 = 0.605, so the blind hangs a little past halfway.
      if (kind === 5)
        for (let i = 0; i < 9; i++)
          inside.push(c.rect(mix(p.paper, p.sky[0], 0.35), x, y + i * tall * 0.07, wide, tall * 0.045));
      const curtain = mix(light, p.paper, 0.3);
      // Each curtain is 0.22 of the width at the top and narrows to 0.08 at the foot. `side`
      // mirrors the shape: 0 hangs from the left edge, 1 from the right. The random draw is
      // skipped for dark windows because `lit` is tested first.
      if (lit && random.next() < 0.5)
        for (const side of [0, 1])
          inside.push(
            path(
              `M${n(x + side * wide)} ${n(y)}h${n((side ? -1 : 1) * wide * 0.22)}Q${n(x + (side ? 0.84 : 0.16) * wide)} ${n(y + tall * 0.6)} ${n(x + (side ? 0.92 : 0.08) * wide)} ${n(foot)}H${n(x + side * wide)}Z`,
              curtain,
              'opacity="0.85"',
            ),
          );
      // The room rectangle is the first entry of `inside`, so the contents stand on it, and the
      // glazing bars come after them to put everything behind the glass.
      drawn.push(
        ...inside,
        path(
          `M${n(x + wide / 2)} ${n(y)}V${n(foot)}M${n(x)} ${n(y + tall * 0.3)}H${n(x + wide)}`,
          "none",
          `stroke="${frame}" stroke-width="${n(u * 0.8)}"`,
        ),
      );
      drawn.push(c.rect(mix(frame, p.paper, 0.3), x - u * 2, foot + u * 1, wide + u * 4, u * 1.5));
    }
  }
  return drawn.join("");
}

/**
 * Shoulders rise from `foot` to a neck at 0.56 of `size`. The head spans 0.49 to 0.99, overlapping
 * the neck so that no gap shows. This and the other `const` helpers are not hoisted, so `window`
 * can run only once the module has finished loading.
 */
const bust = (x: number, foot: number, size: number, fill: string) =>
  path(
    `M${n(x - size * 0.5)} ${n(foot)}C${n(x - size * 0.48)} ${n(foot - size * 0.42)} ${n(x - size * 0.16)} ${n(foot - size * 0.42)} ${n(x - size * 0.12)} ${n(foot - size * 0.56)}H${n(x + size * 0.12)}C${n(x + size * 0.16)} ${n(foot - size * 0.42)} ${n(x + size * 0.48)} ${n(foot - size * 0.42)} ${n(x + size * 0.5)} ${n(foot)}Z`,
    fill,
  ) +
  `<ellipse cx="${n(x)}" cy="${n(foot - size * 0.74)}" rx="${n(size * 0.2)}" ry="${n(size * 0.25)}" fill="${fill}"/>`;

const plant = (c: Canvas, x: number, foot: number, size: number, fill: string) =>
  polygon(
    [
      [x - size * 0.2, foot - size * 0.3],
      [x + size * 0.2, foot - size * 0.3],
      [x + size * 0.14, foot],
      [x - size * 0.14, foot],
    ],
    fill,
  ) +
  Array.from({ length: 7 }, (_, i) => {
    // Angles are negative because y grows downwards. They fan from about -22 degrees at `i` = 0 to
    // about -158 at `i` = 6, keeping the leaves above the pot rim.
    const a = -Math.PI * (0.12 + (i / 6) * 0.76);
    const long = size * c.random.between(0.6, 0.95);
    return path(
      `M${n(x)} ${n(foot - size * 0.3)}Q${n(x + Math.cos(a) * long * 0.3)} ${n(foot - size * 0.3 + Math.sin(a) * long * 0.9)} ${n(x + Math.cos(a) * long)} ${n(foot - size * 0.3 + Math.sin(a) * long)}Q${n(x + Math.cos(a) * long * 0.6)} ${n(foot - size * 0.3 + Math.sin(a) * long * 0.4)} ${n(x)} ${n(foot - size * 0.3)}Z`,
      fill,
    );
  }).join("");

/**
 * The outline is drawn around an origin between the paws, with negative y going up, and scaled so
 * that 100 path units equal `size`. The ears reach -112, so the cat stands slightly taller than
 * `size`.
 */
const cat = (x: number, foot: number, size: number, fill: string) =>
  `<g transform="translate(${n(x)} ${n(foot)}) scale(${n(size / 100)})">${path("M-34 0C-40 -40 -20 -62 -8 -72C-16 -84 -18 -96 -16 -112L-4 -100H10L22 -112C24 -94 22 -82 14 -72C34 -56 38 -24 34 0ZM34 -4C56 -4 66 -22 58 -42C74 -24 68 6 30 4Z", fill)}</g>`;

export function street(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  // Houses, paving and lamps all shrink towards this point, which also marks the horizon. Moving
  // it shifts the whole perspective together.
  const [vx, vy] = [w * 0.5, h * 0.5];
  const drawn = [c.sky(0.6), c.stars(60, 0.25), c.glow(vx, vy - u * 4, u * 60, p.glow, 0.9)];
  // Houses on both sides, from the far end towards the viewer.
  for (const side of [-1, 1]) {
    for (let i = 5; i >= 0; i--) {
      // One house's far edge is the next one's near edge, so the row has no gaps: house 0 runs
      // from 1 to 0.62 and house 1 from 0.62 to 0.384.
      const [near, far] = [0.62 ** i, 0.62 ** (i + 1)];
      const reach = w * (c.isTall ? 0.62 : 0.56);
      const [x1, x2] = [vx + side * reach * near, vx + side * reach * far];
      const [tall, deep] = [h * random.between(0.42, 0.58), h * 0.33];
      const colour = mix(mix(p.sky[1], p.glow, 0.12), p.near, 0.25 + near * 0.72);
      const top = (at: number) => vy - tall * at;
      const roof = u * 9;
      drawn.push(
        polygon(
          [
            [x1, top(near)],
            [x2, top(far)],
            [x2, vy + deep * far],
            [x1, vy + deep * near],
          ],
          colour,
        ),
      );
      // The gable shares the wall's eaves and colour, so the two polygons read as one silhouette.
      drawn.push(
        polygon(
          [
            [x1, top(near)],
            [(x1 + x2) / 2, top((near + far) / 2) - roof * near],
            [x2, top(far)],
          ],
          colour,
        ),
      );
      for (let storey = 0; storey < 3; storey++) {
        for (let column = 0; column < 2; column++) {
          if (random.next() < 0.4) continue;
          // `at` turns a fraction along the wall into a perspective scale, and `corner` uses it
          // for both the sideways offset and the height, so windows slant with the eaves. Halfway
          // along the nearest house the scale is 1 - 0.38 * 0.5 = 0.81.
          const at = (t: number) => near + (far - near) * t;
          const [t1, t2] = [0.18 + column * 0.4, 0.4 + column * 0.4];
          const corner = (t: number, s: number): Point => [vx + side * reach * at(t), vy - tall * at(t) * s];
          // Storeys start at 0.2, 0.46 and 0.72 of the wall height. With 0.15 per window the
          // highest ends at 0.87, below the eaves.
          const s = 0.2 + storey * 0.26;
          drawn.push(
            polygon(
              [corner(t1, s), corner(t2, s), corner(t2, s + 0.15), corner(t1, s + 0.15)],
              random.next() < 0.65 ? p.glow : mix(p.accent, p.glow, 0.3),
              `opacity="${n(0.5 + near * 0.4)}"`,
            ),
          );
        }
      }
    }
  }
  // Inside `street` this name hides the exported `road` function.
  const road = (at: number) => h * 0.33 * at;
  drawn.push(
    polygon(
      [
        [vx - w * 0.02, vy],
        [vx + w * 0.02, vy],
        [w * 1.2, vy + road(1.15)],
        [w * 1.2, h],
        [-w * 0.2, h],
        [-w * 0.2, vy + road(1.15)],
      ],
      c.linear([
        [0, mix(p.sky[2], p.near, 0.35)],
        [0.5, mix(p.far, p.near, 0.7)],
        [1, p.near],
      ]),
    ),
  );
  // Squaring the row fraction packs the rows near the horizon: row 5 lies at 0.04 of the way down
  // and row 20 at 0.64. `next` is where the following row starts, so stones grow with the spacing
  // and keep a 30 percent gap.
  for (let row = 0; row < 26; row++) {
    const y = vy + u * 1 + (row / 25) ** 2 * (h - vy);
    const next = vy + u * 1 + ((row + 1) / 25) ** 2 * (h - vy);
    const spread = (y - vy) * 1.6 + u * 2;
    for (let k = -9; k <= 9; k++)
      if (random.next() < 0.35)
        drawn.push(
          c.rect(
            p.glow,
            vx + (k + (row % 2) * 0.5) * spread * 0.16,
            y,
            spread * 0.13,
            (next - y) * 0.7,
            `rx="${n((next - y) * 0.3)}" opacity="${n(0.3 * (1 - row / 28))}"`,
          ),
        );
  }
  // Lamps go from far to near so that closer ones overlap distant ones. The glow comes after the
  // post but before the lantern, which keeps the lantern crisp.
  for (let i = 4; i >= 0; i--) {
    for (const side of [-1, 1]) {
      const scale = 0.6 ** i;
      const x = vx + side * w * 0.4 * scale;
      const foot = vy + h * 0.26 * scale;
      const top = foot - u * 62 * scale;
      drawn.push(
        c.rect(p.near, x - u * 0.7 * scale, top, u * 1.4 * scale, foot - top),
        c.glow(x, top, u * 34 * scale, p.accent, 0.8),
        polygon(
          [
            [x - u * 2.6 * scale, top - u * 3.6 * scale],
            [x + u * 2.6 * scale, top - u * 3.6 * scale],
            [x + u * 1.8 * scale, top + u * 3 * scale],
            [x - u * 1.8 * scale, top + u * 3 * scale],
          ],
          p.glow,
        ),
        polygon(
          [
            [x - u * 3.4 * scale, top - u * 3.4 * scale],
            [x, top - u * 7 * scale],
            [x + u * 3.4 * scale, top - u * 3.4 * scale],
          ],
          p.near,
        ),
      );
    }
  }
  // The shadow starts at the walker's feet and fades out towards the viewer, since the light is
  // behind the figure. Both use `foot` and must move together.
  const foot = h * 0.665;
  drawn.push(
    polygon(
      [
        [vx - u * 2, foot],
        [vx + u * 2, foot],
        [vx + u * 9, h * 0.86],
        [vx - u * 9, h * 0.86],
      ],
      c.linear([
        [0, p.near, 0.85],
        [1, p.near, 0],
      ]),
    ),
    walker(vx, foot, u * 22, p.near),
  );
  return drawn.join("");
}

export function road(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const [vx, vy] = [w * 0.5, h * 0.48];
  const drawn = [
    c.sky(0.5),
    c.stars(70, 0.25),
    c.glow(vx, vy, u * 100, p.glow, 0.8),
    circle(
      vx,
      vy - u * 2,
      u * 23,
      c.linear([
        [0, p.glow],
        [1, p.accent],
      ]),
    ),
  ];
  // The plain drawn next covers everything below `vy + u`, so only the crest of the hills stays
  // visible.
  drawn.push(ground(c, ridge(c, vy + u, u * 8), mix(p.far, p.sky[2], 0.2)));
  drawn.push(
    c.rect(
      c.linear([
        [0, mix(p.far, p.sky[2], 0.25)],
        [0.35, mix(p.far, p.near, 0.55)],
        [1, p.near],
      ]),
      0,
      vy + u,
      w,
      h,
    ),
  );
  const edge = w * (c.isTall ? 0.75 : 0.5);
  drawn.push(
    polygon(
      [
        [vx - u * 0.6, vy + u],
        [vx + u * 0.6, vy + u],
        [vx + edge, h],
        [vx - edge, h],
      ],
      c.linear([
        [0, mix(p.sky[1], p.near, 0.5)],
        [1, p.near],
      ]),
    ),
  );
  for (const side of [-1, 1])
    drawn.push(
      polygon(
        [
          [vx + side * u * 0.5, vy + u],
          [vx + side * u * 0.6, vy + u],
          [vx + side * edge * 0.94, h],
          [vx + side * edge * 0.9, h],
        ],
        p.glow,
        'opacity="0.55"',
      ),
    );
  // Each dash fills half a step and the other half is the gap. The power 2.2 stretches them
  // towards the viewer: the last runs from about 0.83 to 0.91 of the way down, the first covers
  // under 0.001. The added 1 keeps far dashes from vanishing.
  for (let i = 0; i < 12; i++) {
    const [a, b] = [(i / 12) ** 2.2, ((i + 0.5) / 12) ** 2.2];
    const y = (t: number) => vy + u * 1.5 + t * (h - vy);
    drawn.push(
      polygon(
        [
          [vx - a * u * 2.4 - 1, y(a)],
          [vx + a * u * 2.4 + 1, y(a)],
          [vx + b * u * 2.4 + 1, y(b)],
          [vx - b * u * 2.4 - 1, y(b)],
        ],
        p.glow,
        'opacity="0.85"',
      ),
    );
  }
  // Holds the crossarm of the pole before, where the next wire begins. It is null for the first,
  // nearest pole, which has no neighbour to be wired to yet.
  let previous: Point | null = null;
  for (let i = 0; i < 7; i++) {
    const scale = 0.62 ** i;
    const x = vx + w * 0.46 * scale;
    const top = vy - u * 52 * scale;
    drawn.push(
      c.rect(p.near, x - u * 0.8 * scale, top, u * 1.6 * scale, vy + u * 34 * scale - top),
      c.rect(p.near, x - u * 6 * scale, top + u * 3 * scale, u * 12 * scale, u * 1.1 * scale),
    );
    if (previous)
      drawn.push(
        path(
          `M${n(previous[0])} ${n(previous[1])}Q${n((previous[0] + x) / 2)} ${n((previous[1] + top) / 2 + u * 7 * scale)} ${n(x)} ${n(top + u * 3 * scale)}`,
          "none",
          `stroke="${p.near}" stroke-width="${n(u * 0.3 * scale + 0.6)}"`,
        ),
      );
    previous = [x, top + u * 3 * scale];
  }
  // A car on its way to the horizon.
  const [x, y, s] = [vx + u * 8, h * 0.63, u * 0.2];
  drawn.push(
    `<g transform="translate(${n(x)} ${n(y)}) scale(${n(s)})">` +
      path(
        "M-44 0V-24Q-44 -32 -34 -34L-26 -54Q-24 -58 -18 -58H18Q24 -58 26 -54L34 -34Q44 -32 44 -24V0H32V8H20V0H-20V8H-32V0Z",
        p.near,
      ) +
      path("M-22 -36L-17 -50H17L22 -36Z", mix(p.sky[2], p.near, 0.35)) +
      "</g>",
  );
  // The lights lie outside the car's transformed group, so their offsets are multiplied by `s` by
  // hand to stay on the bodywork.
  for (const side of [-1, 1])
    drawn.push(
      c.glow(x + side * s * 35, y - s * 22, u * 8, p.accent, 0.95),
      c.rect(mix(p.accent, p.glow, 0.4), x + side * s * 35 - s * 7, y - s * 25, s * 14, s * 7),
    );
  for (let i = 0; i < 5; i++)
    drawn.push(bird(w * 0.2 + i * u * 5, h * 0.2 + random.between(0, 5) * u, u * 1.8, p.near));
  return drawn.join("");
}

export function curtain(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const stage = h * 0.69;
  const drawn = [c.rect(p.near), c.glow(w * 0.5, h * 0.4, u * 95, mix(p.accent, p.glow, 0.3), 0.8)];
  const folds = c.isTall ? 13 : 24;
  for (let i = 0; i < folds; i++) {
    const x = (i / folds) * w;
    const wide = w / folds;
    // The gradient runs left to right and ends in the shade it starts with, so neighbouring folds
    // meet without a colour step.
    const fill = c.linear(
      [
        [0, mix(p.sky[1], p.near, 0.75)],
        [0.35, mix(p.accent, p.sky[1], 0.45)],
        [0.5, mix(p.accent, p.glow, 0.16)],
        [0.75, p.sky[1]],
        [1, mix(p.sky[1], p.near, 0.75)],
      ],
      [0, 0, 1, 0],
    );
    const sway = random.between(-1, 1) * u;
    // Both sides bend by the same `sway`, which keeps the fold's width. The extra 1 on the right
    // slips under the next fold and hides hairline seams; odd folds hang one unit lower for an
    // uneven hem.
    drawn.push(
      path(
        `M${n(x)} 0H${n(x + wide + 1)}Q${n(x + wide + sway)} ${n(stage / 2)} ${n(x + wide + 1)} ${n(stage + (i % 2) * u)}H${n(x)}Q${n(x + sway)} ${n(stage / 2)} ${n(x)} 0Z`,
        fill,
      ),
    );
  }
  drawn.push(
    c.rect(
      c.linear([
        [0, p.near, 0.75],
        [0.3, p.near, 0],
        [0.75, p.near, 0],
        [1, p.near, 0.6],
      ]),
      0,
      0,
      w,
      stage,
    ),
  );
  const beam = c.linear([
    [0, p.glow, 0.75],
    [1, p.glow, 0.16],
  ]);
  // The beam widens to 31 units either side of the centre, the same as the pool of light on the
  // floor. The floor is drawn afterwards and covers the part of the beam below the stage line.
  drawn.push(
    polygon(
      [
        [w * 0.46, -10],
        [w * 0.54, -10],
        [w * 0.5 + u * 31, stage + u * 6],
        [w * 0.5 - u * 31, stage + u * 6],
      ],
      beam,
    ),
  );
  drawn.push(
    c.rect(
      c.linear([
        [0, mix(p.sky[1], p.near, 0.5)],
        [0.4, p.near],
      ]),
      0,
      stage,
      w,
      h,
    ),
  );
  drawn.push(
    `<ellipse cx="${n(w / 2)}" cy="${n(stage + u * 6)}" rx="${n(u * 31)}" ry="${n(u * 6.4)}" fill="${p.glow}" opacity="0.85"/>`,
  );
  // A singer in a long dress.
  const [x, foot, s] = [w / 2, stage + u * 7.4, u * 0.46];
  drawn.push(
    `<g transform="translate(${n(x)} ${n(foot)}) scale(${n(s)})">` +
      path(
        "M-46 0C-26 -10 -14 -40 -11 -62C-15 -70 -15 -80 -12 -88C-26 -94 -44 -108 -58 -128L-53 -132C-38 -114 -22 -104 -6 -102H6C22 -104 38 -116 52 -136L57 -132C46 -108 28 -94 12 -88C15 -80 15 -70 11 -62C14 -40 30 -10 52 0Q4 8 -46 0Z",
        p.near,
      ) +
      circle(0, -113, 9.5, p.near) +
      circle(3, -123, 5.5, p.near) +
      "</g>",
  );
  for (let i = 0; i < 60; i++)
    drawn.push(
      circle(
        w / 2 + random.between(-24, 24) * u,
        random.between(0.05, 0.66) * h,
        u * random.between(0.1, 0.3),
        p.glow,
        'opacity="0.7"',
      ),
    );
  const heads: string[] = [];
  // Heads and shoulders are 9 units apart until the width is filled: a canvas 90 units wide gets
  // ten pairs. They come last so that the audience stands in front of the stage.
  for (let i = 0; i < w / u / 9; i++)
    heads.push(
      circle(i * u * 9 + u * 4, h * 0.79 + (i % 3) * u, u * 3.8, p.near),
      circle(i * u * 9 + u * 4, h * 0.84 + (i % 3) * u, u * 6, p.near),
    );
  drawn.push(...heads);
  return drawn.join("");
}
