/*
 * Draws whole pictures, one to each exported function, from a canvas that supplies size, unit,
 * palette and random numbers. Each function gathers SVG strings in `drawn` and joins them at the
 * end, so the order of the pushes is the order of painting: backgrounds come first, and whatever
 * should cover something else comes after it. Places are shares of the width and height while
 * sizes are mostly multiples of the unit, and `isTall` picks another layout for upright pictures.
 * Gradients and clips are made through the canvas, and the strings it returns go into fill, stroke
 * and clip-path attributes.
 */
import { mix } from "../colour.ts";
import { type Canvas, circle, n, type Point, path, polygon, smoothClosed } from "../design.ts";
import { ground, ridge, walker } from "./parts.ts";

/**
 * Paints a ringed planet in layers: sky, back of the rings, the body with its bands, front of the
 * rings, and then a moon and a station on top.
 */
export function orbit(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const [x, y, r] = [w * 0.5, h * (c.isTall ? 0.42 : 0.56), u * 31];
  const drawn = [
    c.rect(
      c.linear([
        [0, p.near],
        [0.5, p.sky[0]],
        [1, mix(p.sky[0], p.sky[1], 0.6)],
      ]),
    ),
    c.glow(w * 0.85, h * 0.15, u * 90, p.sky[1], 0.9),
    c.glow(w * 0.1, h * 0.7, u * 80, p.accent, 0.25),
    c.stars(420, 1),
  ];
  // The rings are built twice with different clips, so that one half can go behind the planet and
  // the other in front of it.
  const ring = (half: "back" | "front") => {
    // The clip is measured inside the moved and turned group, where y = 0 is the long axis of the
    // rings. Above that line is the far half, below it the near one.
    const clip = c.clip(
      half === "back"
        ? `<rect x="${n(-w * 2)}" y="${n(-h * 2)}" width="${n(w * 4)}" height="${n(h * 2)}"/>`
        : `<rect x="${n(-w * 2)}" y="0" width="${n(w * 4)}" height="${n(h * 2)}"/>`,
    );
    // The ellipses are 0.23 as high as they are wide. The innermost is 1.34 radii wide but only
    // 0.31 high, so it passes clear of the planet at the sides and crosses its face in the middle.
    // The widths and opacities are read by the same index, so all three lists must keep the same
    // length.
    const bands = [1.34, 1.42, 1.5, 1.6, 1.68, 1.74, 1.84].map(
      (size, i) =>
        `<ellipse rx="${n(r * size)}" ry="${n(r * size * 0.23)}" fill="none" stroke="${i % 3 === 1 ? p.accent : mix(p.glow, p.sky[2], 0.45)}" stroke-width="${n(u * [1.4, 0.5, 2, 0.7, 1.6, 0.3, 0.9][i]!)}" opacity="${[0.5, 0.9, 0.7, 0.8, 0.55, 0.9, 0.4][i]}"/>`,
    );
    return `<g transform="translate(${n(x)} ${n(y)}) rotate(-22)"><g clip-path="${clip}">${bands.join("")}</g></g>`;
  };
  const body = c.radial(
    [
      [0, mix(p.sky[2], p.glow, 0.6)],
      [0.45, p.sky[2]],
      [0.75, p.sky[1]],
      [1, p.near],
    ],
    [0.3, 0.26, 0.82],
  );
  // This circle is in picture coordinates, so it clips the outer group, which isn't moved. On the
  // inner group it would be shifted and turned along with the bands.
  const surface = c.clip(circle(x, y, r, "#000"));
  // Eleven bands step from -r to r by 0.2 r. They are wider than the planet, and the clip trims
  // them to its edge.
  const bands = Array.from(
    { length: 11 },
    (_, i) =>
      `<ellipse cx="0" cy="${n(-r + i * r * 0.2)}" rx="${n(r * 1.2)}" ry="${n(u * random.between(0.8, 3))}" fill="${i % 2 ? p.glow : p.near}" opacity="0.13"/>`,
  );
  drawn.push(
    c.glow(x, y, r * 1.75, p.sky[2], 0.6),
    ring("back"),
    circle(x, y, r, body),
    `<g clip-path="${surface}"><g transform="translate(${n(x)} ${n(y)}) rotate(-22)">${bands.join("")}</g></g>`,
  );
  // The light on the rim is a quarter circle from the left to the top. It goes in before the front
  // of the rings, so they cover it wherever they meet.
  drawn.push(
    path(
      `M${n(x - r)} ${n(y)}A${n(r)} ${n(r)} 0 0 1 ${n(x)} ${n(y - r)}`,
      "none",
      `stroke="${p.glow}" stroke-width="${n(u * 0.5)}" opacity="0.8"`,
    ),
    ring("front"),
  );
  const moon: Point = [w * 0.19, h * (c.isTall ? 0.16 : 0.24)];
  drawn.push(
    circle(
      moon[0],
      moon[1],
      u * 5,
      c.radial(
        [
          [0, p.glow],
          [0.6, p.far],
          [1, p.near],
        ],
        [0.65, 0.6, 0.8],
      ),
    ),
  );
  // The station.
  const [sx, sy, s] = [w * (c.isTall ? 0.73 : 0.3), h * (c.isTall ? 0.67 : 0.72), u * 0.2];
  // The station is drawn in units of its own and scaled afterwards: 180 across at 0.2 gives 36
  // canvas units. A panel is 34 wide, so those starting at -48 and 14 touch the hull, which runs
  // from -14 to 14, and the outer two leave a gap of 4.
  const panel = (px: number) =>
    `<rect x="${px}" y="-30" width="34" height="60" fill="${p.accent}"/><path d="M${px + 17} -30v60M${px} -10h34M${px} 10h34" stroke="${p.near}" stroke-width="2"/>`;
  drawn.push(
    `<g transform="translate(${n(sx)} ${n(sy)}) rotate(24) scale(${n(s)})">${panel(-86)}${panel(-48)}${panel(14)}${panel(52)}<rect x="-90" y="-3" width="180" height="6" fill="${p.paper}"/><rect x="-14" y="-34" width="28" height="68" rx="12" fill="${p.paper}"/><rect x="0" y="-34" width="14" height="68" rx="7" fill="${p.far}" opacity="0.6"/><circle cy="-44" r="9" fill="${p.paper}"/></g>`,
    c.glow(sx, sy, u * 9, p.glow, 0.5),
  );
  return drawn.join("");
}

/** Tiles of simple shapes, like the posters of a school of design. */
export function shapes(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const columns = c.isTall ? 4 : 8;
  const size = w / columns;
  // On a wide picture the last row may hang over the bottom edge: 1600 by 900 gives tiles of 200
  // and 5 rows. A tall picture gets a square of 4 by 4, and the rest is left to the paper below.
  const rows = c.isTall ? 4 : Math.ceil(h / size);
  const tones = [p.sky[0], p.sky[1], p.sky[2], p.accent, p.glow, p.near, p.far];
  const drawn = [c.rect(p.paper)];
  let last = "";
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const [x, y] = [column * size, row * size];
      // No tile has the same ground as the one drawn before it, which also holds from the end of
      // one row to the start of the next. Tiles above one another may still match.
      const back = random.pick(tones.filter((tone) => tone !== last));
      // The two other colours come from what is left without the ground, so a shape can't vanish
      // into it. The palette must hold at least two tones besides the ground for both to exist.
      const [front, third] = random.shuffled(tones.filter((tone) => tone !== back)) as [string, string];
      last = back;
      // Draws a whole circle around one corner of the tile and lets the clip leave a quarter of
      // it. Corners count 0 and 1 along the top, 2 and 3 along the bottom, so corner 2 gives x + 0
      // and y + size. It reads `tile`, which is set further down, so it may only be called after
      // that line.
      const quarter = (corner: number, radius: number, fill: string) => {
        const [cx, cy] = [x + (corner % 2) * size, y + (corner > 1 ? size : 0)];
        return circle(cx, cy, radius, fill, `clip-path="${tile}"`);
      };
      // The extra half unit makes neighbours overlap, so no hairline of paper shows between them.
      // The ground below is enlarged by the same amount.
      const tile = c.clip(c.rect("#000", x, y, size + 0.5, size + 0.5));
      const half = size / 2;
      const kind = random.integer(0, 7);
      const corner = random.integer(0, 3);
      drawn.push(c.rect(back, x, y, size + 0.5, size + 0.5));
      if (kind === 0) drawn.push(quarter(corner, size, front));
      // The smallest quarter takes the colour of the ground, so the two larger ones look like
      // bands around an opening.
      if (kind === 1)
        drawn.push(
          quarter(corner, size, front),
          quarter(corner, size * 0.66, third),
          quarter(corner, size * 0.33, back),
        );
      if (kind === 2)
        drawn.push(circle(x + half, y + half, half * 0.82, front), circle(x + half, y + half, half * 0.36, third));
      // Two domes, one above the other: the top of the lower one touches the flat base of the
      // upper one.
      if (kind === 3)
        drawn.push(
          path(`M${n(x)} ${n(y + half)}A${n(half)} ${n(half)} 0 0 1 ${n(x + size)} ${n(y + half)}Z`, front),
          path(`M${n(x)} ${n(y + size)}A${n(half)} ${n(half)} 0 0 1 ${n(x + size)} ${n(y + size)}Z`, third),
        );
      if (kind === 4)
        drawn.push(
          polygon(
            [
              [x, y],
              [x + size, y],
              [x, y + size],
            ],
            front,
          ),
        );
      // Each stripe is an eighth of the tile and they start a quarter apart, so stripes and gaps
      // are equally wide.
      if (kind === 5)
        for (let i = 0; i < 4; i++) drawn.push(c.rect(front, x, y + i * size * 0.25, size + 0.5, size * 0.125));
      // Four quarters of half the tile's size meet at the middles of the edges, and corners facing
      // each other across the tile share a colour.
      if (kind === 6)
        drawn.push(quarter(0, half, front), quarter(3, half, front), quarter(1, half, third), quarter(2, half, third));
      // The index runs through three rows of three, at 0.22, 0.5 and 0.78 of the tile, which
      // centres the grid.
      if (kind === 7)
        for (let i = 0; i < 9; i++)
          drawn.push(
            circle(
              x + size * (0.22 + (i % 3) * 0.28),
              y + size * (0.22 + Math.floor(i / 3) * 0.28),
              size * 0.075,
              front,
            ),
          );
    }
  }
  // Painted after the tiles, so it also hides the half unit by which the last row hangs over. The
  // rectangle runs past the bottom of the picture, which cuts it off.
  if (c.isTall) drawn.push(c.rect(p.paper, 0, rows * size, w, h), c.rect(p.near, 0, rows * size, w, u * 0.8));
  return drawn.join("");
}

/** Cups on a café's table, seen from above. */
export function cups(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const drawn = [c.rect(p.sky[2])];
  const tile = u * 12.5;
  for (let row = 0; row * tile < h; row++) {
    for (let column = 0; column * tile < w; column++) {
      // Only every other square is painted; the background shows through as the rest of the
      // chequered pattern.
      if ((row + column) % 2)
        drawn.push(c.rect(mix(p.sky[2], p.sky[1], 0.5), column * tile, row * tile, tile + 0.5, tile + 0.5));
    }
  }
  // Each place is a share of the width, a share of the height, and the saucer's radius in units.
  const places: [number, number, number][] = c.isTall
    ? [
        [0.3, 0.19, 20],
        [0.72, 0.33, 23],
        [0.27, 0.52, 17],
      ]
    : [
        [0.24, 0.42, 24],
        [0.55, 0.6, 28],
        [0.82, 0.36, 21],
      ];
  for (const [px, py, size] of places) {
    const [x, y, r] = [px * w, py * h, size * u];
    // One angle serves both the handle and the pattern on the coffee, so that the cup turns as a
    // whole.
    const turn = random.between(-70, 70);
    // The order builds the cup from the table up: shadow, saucer, handle, the cup's own shadow,
    // cup, coffee. The handle starts at 0.5 r and the cup reaches 0.6 r, so the cup hides its
    // inner end.
    drawn.push(
      circle(x + u * 1.4, y + u * 2.6, r, "#000000", 'opacity="0.22"'),
      circle(x, y, r, p.paper),
      circle(x, y, r * 0.86, "none", `stroke="${p.accent}" stroke-width="${n(u * 0.7)}"`),
      `<g transform="rotate(${n(turn)} ${n(x)} ${n(y)})"><rect x="${n(x + r * 0.5)}" y="${n(y - r * 0.09)}" width="${n(r * 0.42)}" height="${n(r * 0.18)}" rx="${n(r * 0.08)}" fill="${p.accent}"/></g>`,
      circle(x + u * 0.5, y + u * 1, r * 0.63, "#000000", 'opacity="0.2"'),
      circle(x, y, r * 0.6, p.accent),
      circle(x, y, r * 0.53, "#3a1a12"),
      circle(x, y, r * 0.5, "#7a4326"),
      `<g transform="rotate(${n(turn)} ${n(x)} ${n(y)})">${path(`M${n(x)} ${n(y + r * 0.33)}C${n(x - r * 0.62)} ${n(y - r * 0.06)} ${n(x - r * 0.22)} ${n(y - r * 0.42)} ${n(x)} ${n(y - r * 0.13)}C${n(x + r * 0.22)} ${n(y - r * 0.42)} ${n(x + r * 0.62)} ${n(y - r * 0.06)} ${n(x)} ${n(y + r * 0.33)}Z`, "#f3dcb8")}${path(`M${n(x)} ${n(y + r * 0.18)}C${n(x - r * 0.34)} ${n(y - r * 0.04)} ${n(x - r * 0.12)} ${n(y - r * 0.26)} ${n(x)} ${n(y - r * 0.08)}C${n(x + r * 0.12)} ${n(y - r * 0.26)} ${n(x + r * 0.34)} ${n(y - r * 0.04)} ${n(x)} ${n(y + r * 0.18)}Z`, "#a8643a")}</g>`,
    );
  }
  return drawn.join("");
}

/** The lanes of a running track, and one runner. */
export function track(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p } = c;
  const drawn = [
    c.rect(
      c.linear([
        [0, p.accent],
        [1, mix(p.accent, p.near, 0.45)],
      ]),
    ),
  ];
  // The centre of the lanes lies beyond the right edge or above the top one, so only arcs of them
  // cross the picture.
  const [x, y] = c.isTall ? [w * 1.12, h * 0.08] : [w * 0.9, -h * 0.2];
  for (let lane = 0; lane < 9; lane++) {
    // The radius grows by 14 units and the stroke is 14 wide, so lanes touch without a gap: the
    // first covers 31 to 45, the second 45 to 59. The paper line sits on the outer edge at r + 7,
    // and the next lane then covers its outer half.
    const r = u * (38 + lane * 14);
    drawn.push(
      circle(
        x,
        y,
        r,
        "none",
        `stroke="${lane % 2 ? mix(p.accent, p.near, 0.16) : p.accent}" stroke-width="${n(u * 14)}"`,
      ),
      circle(x, y, r + u * 7, "none", `stroke="${p.paper}" stroke-width="${n(u * 0.8)}"`),
    );
  }
  // The radius of 31 meets the inner edge of the first lane; a change to the lanes' start or width
  // has to be made here too.
  drawn.push(circle(x, y, u * 31, p.sky[1]), circle(x, y, u * 24, p.sky[2]));
  const [rx, ry, s] = [w * (c.isTall ? 0.42 : 0.46), h * (c.isTall ? 0.42 : 0.62), u * 0.31];
  // The figure stands around its hip at 0, 0 in units of its own, so one drawing serves for both
  // the runner and the shadow.
  const runner = (colour: string) =>
    `<g fill="none" stroke="${colour}" stroke-linecap="round" stroke-linejoin="round"><path d="M2 -46L-8 -4" stroke-width="21"/><path d="M-8 0L22 22L10 60" stroke-width="13"/><path d="M-8 0L-26 34L-64 36" stroke-width="13"/><path d="M4 -46L-26 -34L-40 -56" stroke-width="9"/><path d="M4 -46L26 -22L52 -36" stroke-width="9"/><path d="M10 60L24 62M-64 36L-70 24" stroke-width="9"/></g><circle cx="15" cy="-74" r="12.500" fill="${colour}"/><path d="M6 -80Q-14 -92 -30 -78Q-18 -76 4 -70Z" fill="${colour}"/>`;
  // The shadow is the same figure, moved, flattened to half its height and slanted. Its opacity is
  // set on the group, so limbs that overlap don't darken twice.
  drawn.push(
    `<g transform="translate(${n(rx + u * 7)} ${n(ry + u * 23)}) scale(${n(s)} ${n(s * 0.5)}) skewX(-42)" opacity="0.28">${runner(p.near)}</g>`,
    `<g transform="translate(${n(rx)} ${n(ry)}) scale(${n(s)})">${runner(p.near)}</g>`,
  );
  return drawn.join("");
}

/**
 * Lays a record over a background of waving lines, working from the shadow and the disc to
 * grooves, shine and label.
 */
export function vinyl(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const [x, y, r] = c.isTall ? [w * 0.5, h * 0.37, u * 44] : [w * 0.68, h * 0.52, u * 46];
  const drawn = [
    c.rect(
      c.linear(
        [
          [0, p.sky[1]],
          [0.6, mix(p.sky[1], p.sky[2], 0.65)],
          [1, p.sky[0]],
        ],
        [0, 0, 1, 1],
      ),
    ),
  ];
  for (let i = 0; i < 30; i++) {
    const phase = random.between(0, 7);
    const top = h * (0.03 + i * 0.033);
    // The second sine is 0 at both edges and 1 in the middle, so each line swells towards the
    // centre and ends level at the sides.
    const points = Array.from(
      { length: 41 },
      (_, k) =>
        `${n((k / 40) * w)} ${n(top + Math.sin((k / 40) * 12 + phase) * u * 2.2 * Math.sin((k / 40) * Math.PI))}`,
    );
    drawn.push(
      path(
        `M${points.join("L")}`,
        "none",
        `stroke="${i % 5 ? p.glow : p.accent}" stroke-width="${n(u * 0.35)}" opacity="0.34"`,
      ),
    );
  }
  drawn.push(circle(x + u * 1.5, y + u * 3, r * 1.01, "#000000", 'opacity="0.35"'), circle(x, y, r, p.near));
  // The grooves run from 0.4 to about 0.97 of the radius, which leaves a plain rim outside and a
  // gap around the label at 0.36. Every seventh is stronger.
  for (let i = 0; i < 34; i++)
    drawn.push(
      circle(
        x,
        y,
        r * (0.4 + i * 0.0172),
        "none",
        `stroke="${p.glow}" stroke-width="${n(u * 0.12)}" opacity="${i % 7 === 0 ? 0.4 : 0.13}"`,
      ),
    );
  // A wedge from the centre to just inside the rim, with angles in radians turning clockwise from
  // the right. The arc flags take the shorter way round, so `wide` has to stay below half a turn.
  const shine = (from: number, wide: number) => {
    const at = (a: number) => `${n(x + Math.cos(a) * r * 0.985)} ${n(y + Math.sin(a) * r * 0.985)}`;
    return path(`M${n(x)} ${n(y)}L${at(from)}A${n(r)} ${n(r)} 0 0 1 ${at(from + wide)}Z`, p.glow, 'opacity="0.14"');
  };
  // Two wedges lie nearly opposite each other, and each has a narrower one inside it: -0.86 to
  // -0.66 within -0.95 to -0.55. Where they overlap the light is stronger.
  for (const [from, wide] of [
    [-0.95, 0.4],
    [-0.86, 0.2],
    [2.2, 0.4],
    [2.3, 0.2],
  ] as const)
    drawn.push(shine(from, wide));
  // The label comes after the wedges and covers the point where they meet. Its second colour fills
  // the lower half.
  drawn.push(
    circle(x, y, r * 0.36, p.accent),
    path(`M${n(x - r * 0.36)} ${n(y)}A${n(r * 0.36)} ${n(r * 0.36)} 0 0 0 ${n(x + r * 0.36)} ${n(y)}Z`, p.sky[2]),
    circle(x, y, r * 0.2, "none", `stroke="${p.paper}" stroke-width="${n(u * 0.4)}"`),
    circle(x, y, r * 0.035, p.paper),
  );
  return drawn.join("");
}

/**
 * Places towers against a fan of rays, all rising from one horizon at 0.62 of the height; the
 * ground goes on last and hides whatever reaches below it.
 */
export function deco(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p } = c;
  const [x, y] = [w * 0.5, h * 0.62];
  const gold = c.linear(
    [
      [0, p.glow],
      [0.5, p.accent],
      [1, p.glow],
    ],
    [0, 0, 1, 1],
  );
  const drawn = [
    c.rect(
      c.radial(
        [
          [0, mix(p.sky[1], p.sky[2], 0.45)],
          [0.6, p.sky[1]],
          [1, p.sky[0]],
        ],
        [0.5, y / h, 0.8],
      ),
    ),
  ];
  // The diagonal is the longest distance within the picture, so every ray runs past the edge
  // whatever its direction.
  const reach = Math.hypot(w, h);
  for (let i = 0; i < 23; i++) {
    // Angles from half a turn to a full one point upwards. The half step centres the fan: ray 11
    // of 0 to 22 stands exactly upright, and the first and last stay clear of the horizon.
    const a = Math.PI + ((i + 0.5) / 23) * Math.PI;
    const half = 0.032;
    drawn.push(
      polygon(
        [
          [x, y],
          [x + Math.cos(a - half) * reach, y + Math.sin(a - half) * reach],
          [x + Math.cos(a + half) * reach, y + Math.sin(a + half) * reach],
        ],
        p.glow,
        `opacity="${i % 2 ? 0.22 : 0.1}"`,
      ),
    );
  }
  drawn.push(c.glow(x, y - u * 20, u * 70, p.glow, 0.6));
  // A stepped tower between two smaller ones.
  const tower = (cx: number, steps: number, wide: number, tall: number, tone: string) => {
    for (let i = 0; i < steps; i++) {
      // Every step is narrower and taller than the one before and is painted over it down to the
      // ground, so of the lower steps only the shoulders stay visible. The added 0.6 keeps the
      // last step from getting too thin: with 6 steps it still has 0.24 of the width.
      const half = wide * (1 - i / (steps + 0.6)) * 0.5;
      const top = y - (tall * (i + 1)) / steps;
      drawn.push(
        c.rect(tone, cx - half, top, half * 2, y - top + u),
        path(
          `M${n(cx - half)} ${n(top)}H${n(cx + half)}`,
          "none",
          `stroke="${p.accent}" stroke-width="${n(u * 0.45)}"`,
        ),
      );
      for (let k = 1; k < 6; k++)
        drawn.push(
          c.rect(
            p.glow,
            cx - half + (half * 2 * k) / 6 - u * 0.2,
            top + u * 1.6,
            u * 0.4,
            tall / steps - u * 2,
            'opacity="0.6"',
          ),
        );
    }
    drawn.push(
      polygon(
        [
          [cx - u * 0.7, y - tall],
          [cx, y - tall - u * 15],
          [cx + u * 0.7, y - tall],
        ],
        p.accent,
      ),
    );
  };
  // Side towers stand 29, 54 and 79 units from the middle and get lower outwards: 30, 27 and 24.
  // At 22 wide they leave 3 units between them, and 1 beside the main tower, whose base is 34
  // wide. A tall picture has room for just the first pair.
  for (const side of c.isTall ? [1] : [1, 2, 3])
    for (const sign of [-1, 1])
      tower(x + sign * u * (29 + (side - 1) * 25), 4, u * 22, u * (33 - side * 3), mix(p.sky[0], p.near, 0.4));
  tower(x, 6, u * 34, u * 62, p.near);
  drawn.push(
    circle(x, y - u * 30, u * 6.2, p.glow),
    circle(x, y - u * 30, u * 5.2, p.near),
    path(
      `M${n(x)} ${n(y - u * 34)}V${n(y - u * 30)}L${n(x + u * 2.6)} ${n(y - u * 28.6)}`,
      "none",
      `stroke="${p.glow}" stroke-width="${n(u * 0.6)}"`,
    ),
  );
  // Has to follow the towers and the glow, since the towers reach one unit below the horizon and
  // this covers their feet.
  drawn.push(
    c.rect(
      c.linear([
        [0, mix(p.near, p.sky[0], 0.3)],
        [1, p.near],
      ]),
      0,
      y,
      w,
      h - y,
    ),
    c.rect(gold, 0, y, w, u * 0.8),
    c.rect(gold, 0, y + u * 1.8, w, u * 0.25),
  );
  if (c.isTall)
    drawn.push(
      `<rect x="${n(u * 3.4)}" y="${n(u * 3.4)}" width="${n(w - u * 6.8)}" height="${n(h - u * 6.8)}" fill="none" stroke="${gold}" stroke-width="${n(u * 0.5)}"/><rect x="${n(u * 4.8)}" y="${n(u * 4.8)}" width="${n(w - u * 9.6)}" height="${n(h - u * 9.6)}" fill="none" stroke="${gold}" stroke-width="${n(u * 0.2)}"/>`,
    );
  return drawn.join("");
}

/** One doorway behind another, and somebody in the last. */
export function stairs(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p } = c;
  const [x, y] = [w * 0.5, h * (c.isTall ? 0.4 : 0.48)];
  const drawn = [c.rect(p.near)];
  const frames = 9;
  // Largest first, so each smaller doorway is painted inside the one before. They share a centre,
  // shrink to 0.74 each time and end at about 0.09 of the first, while the turn grows evenly from
  // -10 degrees.
  for (let i = 0; i < frames; i++) {
    const depth = i / (frames - 1);
    const scale = 0.74 ** i;
    const half = (c.isTall ? w * 0.62 : w * 0.42) * scale;
    const tall = h * (c.isTall ? 0.52 : 0.62) * scale;
    const turn = i * (c.isTall ? 3.6 : 2.4) - 10;
    // The tone goes from dark in front to light at the back. The power of 1.25 holds the light
    // back a little: halfway in, the mix is 0.42 instead of 0.5.
    const tone = mix(mix(p.near, p.sky[1], 0.28), mix(p.sky[2], p.glow, 0.5), depth ** 1.25);
    // Shadow, panel and both edge strips share one turned group, so they stay together. The light
    // strip on the left and the dark one on the right give the frame its thickness.
    drawn.push(
      `<g transform="rotate(${n(turn)} ${n(x)} ${n(y)})">` +
        c.rect(
          "#000000",
          x - half + u * 1.4 * scale,
          y - tall + u * 2.2 * scale,
          half * 2,
          tall * 2,
          'opacity="0.35"',
        ) +
        c.rect(tone, x - half, y - tall, half * 2, tall * 2) +
        polygon(
          [
            [x - half, y - tall],
            [x - half * 0.93, y - tall * 0.96],
            [x - half * 0.93, y + tall],
            [x - half, y + tall],
          ],
          p.glow,
          'opacity="0.2"',
        ) +
        polygon(
          [
            [x + half, y - tall],
            [x + half * 0.93, y - tall * 0.96],
            [x + half * 0.93, y + tall],
            [x + half, y + tall],
          ],
          p.near,
          'opacity="0.45"',
        ) +
        "</g>",
    );
  }
  drawn.push(c.glow(x, y, u * 55, p.glow, 0.6));
  const foot = y + u * 13;
  // The shadow starts at the feet, widens towards the viewer and fades out by 0.8 of the height.
  // It goes under the walker.
  drawn.push(
    polygon(
      [
        [x - u * 1.6, foot],
        [x + u * 1.6, foot],
        [x + u * 13, h * 0.8],
        [x - u * 3, h * 0.8],
      ],
      c.linear([
        [0, p.near, 0.9],
        [1, p.near, 0],
      ]),
    ),
    walker(x, foot, u * 17, p.near),
  );
  return drawn.join("");
}

/**
 * Draws hills as stacked height lines, then lays a route over them that ends on the first hill in
 * the list.
 */
export function contours(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const drawn = [
    c.rect(
      c.linear(
        [
          [0, p.sky[0]],
          [1, p.sky[1]],
        ],
        [0, 0, 1, 1],
      ),
    ),
  ];
  const hills: [Point, number][] = c.isTall
    ? [
        [[0.62, 0.3], 34],
        [[0.2, 0.58], 20],
      ]
    : [
        [[0.6, 0.5], 34],
        [[0.2, 0.3], 20],
        [[0.95, 0.2], 14],
      ];
  for (const [[hx, hy], levels] of hills) {
    // Drawn once for each hill, so that all its levels share a shape. New phases for each level
    // would make the lines cross.
    const phases = [random.between(0, 7), random.between(0, 7), random.between(0, 7)] as const;
    // Counts down because the outer levels are larger and would otherwise cover the inner ones.
    for (let level = levels; level > 0; level--) {
      const share = level / levels;
      const points = Array.from({ length: 48 }, (_, i): Point => {
        const a = (i / 48) * Math.PI * 2;
        // The radius grows with the level, and three waves dent the circle. `share` twists the
        // second wave from level to level and lets the finest one fade towards the summit, so the
        // lines aren't mere enlargements of each other, yet they still nest.
        const r =
          u *
          2.6 *
          level *
          (1 +
            0.2 * Math.sin(a * 2 + phases[0]) +
            0.12 * Math.sin(a * 3 + phases[1] + share * 1.4) +
            0.06 * share * Math.sin(a * 7 + phases[2]));
        return [hx * w + Math.cos(a) * r, hy * h + Math.sin(a) * r * 1.12];
      });
      // From about 0.87 of the way out the mix stays at the full sky colour, which lets the foot
      // of the hill merge into the background.
      const fill = mix(mix(p.sky[2], p.glow, 0.5), p.sky[0], Math.min(1, share * 1.15));
      const accent = level % 5 === 0;
      drawn.push(
        path(
          smoothClosed(points),
          fill,
          `stroke="${accent ? p.glow : mix(p.glow, fill, 0.45)}" stroke-width="${n(u * (accent ? 0.42 : 0.18))}" ${level > levels * 0.75 ? 'fill-opacity="0.35"' : ""}`,
        ),
      );
    }
  }
  // The journey: a dotted line to a flag.
  const [[fx, fy]] = hills[0]!;
  const route = `M${n(w * 0.12)} ${n(h * 0.68)}C${n(w * 0.4)} ${n(h * 0.7)} ${n(w * 0.25)} ${n(h * 0.42)} ${n(w * 0.5)} ${n(h * 0.44)}S${n(fx * w)} ${n(fy * h + u * 15)} ${n(fx * w)} ${n(fy * h)}`;
  // Dashes of 0.1 units with round ends one unit wide look like dots, 2.5 units apart.
  drawn.push(
    path(
      route,
      "none",
      `stroke="${p.accent}" stroke-width="${n(u * 1)}" stroke-dasharray="${n(u * 0.1)} ${n(u * 2.4)}" stroke-linecap="round"`,
    ),
    circle(fx * w, fy * h, u * 2.4, p.accent),
    circle(fx * w, fy * h, u * 1, p.paper),
    circle(w * 0.12, h * 0.68, u * 1.6, p.accent),
  );
  return drawn.join("");
}

export function hive(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const drawn = [
    c.rect(
      c.linear([
        [0, p.glow],
        [0.5, p.accent],
        [1, mix(p.accent, p.near, 0.6)],
      ]),
    ),
    c.glow(w * 0.6, h * 0.25, u * 90, "#ffffff", 0.6),
  ];
  const r = u * 8.4;
  // The corners start at the right and go round in steps of 60 degrees, which gives a hexagon with
  // a flat top and bottom.
  const cell = (x: number, y: number, size: number): Point[] =>
    Array.from({ length: 6 }, (_, i) => [
      x + Math.cos((i * Math.PI) / 3) * size,
      y + Math.sin((i * Math.PI) / 3) * size,
    ]);
  // Columns lie 1.5 radii apart and rows the square root of 3, about 1.732, with every other
  // column half a row lower; that is how such hexagons fit together. Both counts start at -1 so
  // that cells cut by the edges are there too.
  for (let column = -1; column * r * 1.5 < w + r; column++) {
    for (let row = -1; row * r * 1.732 < h + r; row++) {
      const [x, y] = [column * r * 1.5, (row + (column % 2 ? 0.5 : 0)) * r * 1.732];
      const away = Math.hypot((x - w * 0.55) / w, (y - h * 0.3) / h);
      // Cells closer than 0.12 are always left out and those from 0.3 on always stay; between them
      // chance decides, which frays the edge of the opening where the bees fly.
      if (away < random.between(0.12, 0.3)) continue;
      const tone = mix(p.accent, p.near, Math.min(0.94, away * random.between(0.9, 1.6)));
      // Three hexagons make one cell: a rim at 0.95, so that a gap stays between neighbours, the
      // inside, and a lighter patch moved up and to the left.
      drawn.push(
        polygon(cell(x, y, r * 0.95), tone),
        polygon(cell(x, y, r * 0.74), mix(tone, random.pick([p.glow, p.near]), 0.25)),
        polygon(cell(x - r * 0.08, y - r * 0.1, r * 0.44), mix(tone, p.glow, 0.28), 'opacity="0.6"'),
      );
    }
  }
  // The wings come first so that the body covers their roots. The head points right, so a negative
  // turn lifts it.
  const bee = (x: number, y: number, size: number, turn: number) =>
    `<g transform="translate(${n(x)} ${n(y)}) rotate(${turn}) scale(${n(size / 100)})"><ellipse cx="-8" cy="-36" rx="17" ry="34" transform="rotate(-26)" fill="#fff" opacity="0.85"/><ellipse cx="14" cy="-36" rx="17" ry="34" transform="rotate(14)" fill="#fff" opacity="0.7"/><ellipse rx="46" ry="25" fill="${p.near}"/><path d="M-20 -22Q-14 0 -20 22L-7 25Q-1 0 -7 -25ZM8 -25Q14 0 8 25L21 22Q27 0 21 -22Z" fill="${p.glow}"/><circle cx="44" r="15" fill="${p.near}"/></g>`;
  drawn.push(
    bee(w * 0.5, h * 0.3, u * 26, -18),
    bee(w * 0.74, h * 0.18, u * 12, -34),
    bee(w * 0.34, h * 0.15, u * 9, 12),
  );
  return drawn.join("");
}

/** A face in profile that holds a landscape. */
export function profile(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const paper = mix(p.paper, p.sky[2], 0.12);
  const drawn = [
    c.rect(
      c.linear([
        [0, paper],
        [1, mix(paper, p.sky[2], 0.5)],
      ]),
    ),
  ];
  const s = u * (c.isTall ? 0.84 : 0.92);
  const [x, y] = [w * (c.isTall ? 0.5 : 0.62), h * (c.isTall ? 0.33 : 0.52)];
  const head =
    "M-34 60C-33 46 -40 36 -44 24C-50 4 -46 -22 -28 -35C-10 -47 16 -44 26 -30C30 -24 31 -18 30.500 -12C30 -8 31 -6 33 -2C35.500 3 39 7 39.500 9.500C39.800 11.500 36.500 12 35 12.600C35.500 14.500 36.500 15.500 36 17C35.600 18 34.600 18.400 34.600 18.800C35 20 35.600 21 34.800 22.300C34 23.600 33 23.800 33 25.500C33.200 28.500 33 32 28.500 33C23 34 17 32 13.500 34C10 37 11 46 15 52C22 60 36 64 44 74L44 90H-62V78C-54 70 -36 70 -34 60Z";
  // The outline is drawn around 0, 0 and moved and scaled here, so the clip is in picture
  // coordinates, the same as the landscape it cuts.
  const clip = c.clip(`<path d="${head}" transform="translate(${n(x)} ${n(y)}) scale(${n(s)})"/>`);
  // Kept apart from `drawn` because only these pieces are clipped to the head.
  const inner: string[] = [
    c.rect(
      c.linear([
        [0, p.sky[0]],
        [0.3, p.sky[1]],
        [0.56, p.sky[2]],
      ]),
    ),
    c.stars(170, 0.4),
    c.glow(x - u * 4, y - u * 6, u * 40, p.glow, 0.8),
    circle(x - u * 4, y - u * 7, u * 11, p.glow),
  ];
  // Each ridge starts 12 units lower, is a little flatter and darker than the last, and covers the
  // foot of the one behind. They span the whole picture; the clip trims them.
  for (let i = 0; i < 4; i++)
    inner.push(
      ground(c, ridge(c, y + u * (9 + i * 12), u * (11 - i), 0.5), mix(mix(p.sky[2], p.far, 0.6), p.near, i / 3)),
    );
  // The disc has to go in before the head, as it stands behind it.
  drawn.push(circle(x + u * 8, y - u * 2, u * 40, p.accent, 'opacity="0.92"'));
  drawn.push(`<g clip-path="${clip}">${inner.join("")}</g>`);
  for (let i = 0; i < 12; i++) {
    // With y pointing down these negative angles lie in the upper half, so the specks form an arc
    // over the head.
    const a = random.between(-2.9, -0.4);
    const r = u * random.between(43, 52);
    drawn.push(
      circle(x - u * 2 + Math.cos(a) * r, y + Math.sin(a) * r, u * random.between(0.4, 1.3), p.near, 'opacity="0.7"'),
    );
  }
  return drawn.join("");
}
