/*
 * Paints landscape and nature scenes as SVG markup. A scene takes the canvas, collects pieces in a
 * list from back to front, and returns them joined; later pieces cover earlier ones, so the order
 * of the pushes is part of the picture. Positions are mostly fractions of width and height, while
 * sizes are multiples of the canvas unit, which lets a scene adapt to tall and wide formats.
 * Terrain lines are kept as points so that figures and trees can be stood on them with heightAt.
 * Random draws come from the canvas, so reordering them alters the scene.
 */
import { mix } from "../colour.ts";
import { type Canvas, circle, n, type Point, palettes, path, polygon } from "../design.ts";
import { bareTree, bird, fir, ground, heightAt, ridge, specks, swell, walker } from "./parts.ts";

export function ridges(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const horizon = h * 0.6;
  const sun: Point = [w * random.between(0.3, 0.7), h * 0.33];
  const layers = 5;
  const drawn: string[] = [c.sky(0.62), c.glow(sun[0], sun[1], u * 75), circle(sun[0], sun[1], u * 15, p.glow)];
  let last: Point[] = [];
  // Depth runs from 0 for the farthest range to 1 for the nearest. The base sinks from 0.49 to
  // 0.74 of the height while the relief flattens from 0.15 to 0.08.
  for (let i = 0; i < layers; i++) {
    const depth = i / (layers - 1);
    const base = horizon - h * 0.11 + depth * h * 0.25;
    // Kept outside the loop because the trees and the walker below stand on the nearest range, the
    // last one assigned.
    last = ridge(c, base, h * (0.15 - depth * 0.07), 0.5);
    // The power holds the middle ranges back in the haze: halfway, at depth 0.5, only about a
    // third of the near colour is mixed in.
    const top = mix(mix(p.sky[2], p.far, 0.35 + depth * 0.5), p.near, depth ** 1.6);
    const foot = mix(top, p.sky[2], 0.38 * (1 - depth));
    drawn.push(
      ground(
        c,
        last,
        c.linear([
          [0, top],
          [0.5, foot],
        ]),
      ),
    );
    // Mist lies between ranges, so the nearest one gets none and stays crisp.
    if (i < layers - 1) drawn.push(c.mist(base, base + h * 0.1, p.sky[2], 0.2 * (1 - depth)));
  }
  for (let i = 0; i < 26; i++) {
    // Odd trees are placed from the left edge and even ones from the right. The power crowds them
    // outwards: a draw of 0.25 gives about 5% or 95% of the width. None stands between 42% and
    // 58%, which keeps the view of the middle open.
    const x = random.between(0, 1) ** 1.5 * w * 0.42 * (i % 2 ? 1 : -1) + (i % 2 ? 0 : w);
    // The foot is set a little below the terrain line, so that no gap opens on a slope.
    drawn.push(fir(x, heightAt(last, x) + u * 3, u * random.between(9, 21), p.near));
  }
  const at = w * 0.56;
  drawn.push(walker(at, heightAt(last, at) + u * 0.8, u * 7, p.near));
  for (let i = 0; i < 5; i++)
    drawn.push(bird(sun[0] + u * (i * 4 - 20), sun[1] + u * (14 + (i % 3) * 3), u * 1.7, p.near));
  return drawn.join("");
}

export function dunes(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p } = c;
  const sun: Point = [w * 0.5, h * 0.36];
  // Compares the object itself, so a copy of the night palette would be treated as day.
  const night = p === palettes.night;
  const drawn = [c.sky(0.6)];
  if (night) drawn.push(c.stars(240, 0.6));
  drawn.push(
    c.glow(sun[0], sun[1], u * 95, p.glow, 0.6),
    circle(sun[0], sun[1], u * (night ? 12 : 27), p.glow, 'opacity="0.95"'),
  );
  // At night the small disc gets a tail from the upper left, transparent at its far end and
  // brightest at the disc.
  if (night) {
    const tail = c.linear(
      [
        [0, p.glow, 0],
        [1, p.glow, 0.7],
      ],
      [0, 0, 1, 1],
    );
    drawn.push(
      polygon(
        [
          [sun[0] - u * 60, sun[1] - u * 34],
          [sun[0] + u * 5, sun[1] - u * 11],
          [sun[0] - u * 8, sun[1] + u * 9],
        ],
        tail,
      ),
    );
  }
  const layers = 5;
  let line: Point[] = [];
  for (let i = 0; i < layers; i++) {
    const depth = i / (layers - 1);
    // Nearer dunes sit lower, from 0.53 to 0.78 of the height, and their swell is twice as high at
    // the front as at the back.
    line = swell(c, h * (0.53 + depth * 0.25), h * 0.045 * (1 + depth), 0.5 + depth * 0.5);
    const lit = mix(mix(p.sky[2], p.accent, 0.12), p.near, depth * 0.82);
    const shade = mix(lit, p.near, 0.5);
    drawn.push(
      ground(
        c,
        line,
        c.linear([
          [0, lit],
          [0.45, shade],
        ]),
      ),
    );
    // The side turned away from the sun.
    const crest = line.findIndex(([, y]) => y === Math.min(...line.map((point) => point[1])));
    // The crest is the point with the smallest y, as y grows downwards; on a tie the leftmost is
    // taken.
    const [cx, cy] = line[crest]!;
    const away = line.slice(crest);
    // Follows the dune from its crest to the right edge, drops to the bottom, and returns to the
    // crest in a curve that forms the edge between light and shade.
    drawn.push(
      path(
        `M${away.map(([x, y]) => `${n(x)} ${n(y)}`).join("L")}L${n(w)} ${n(h)}L${n(cx - u * 25)} ${n(h)}Q${n(cx + u * 22)} ${n(cy + u * 34)} ${n(cx)} ${n(cy)}Z`,
        shade,
        'opacity="0.55"',
      ),
    );
    // The walkers are added while the middle dune is the current one, so the two nearer dunes are
    // painted after them and may cover their feet.
    if (i === 2) {
      for (let k = 0; k < 3; k++) {
        const x = w * 0.34 + k * u * 8;
        drawn.push(walker(x, heightAt(line, x) + u * 0.4, u * (5.4 - (k % 2) * 0.8), p.near));
      }
    }
  }
  return drawn.join("");
}

export function forest(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const light: Point = [w * 0.5, h * 0.5];
  const drawn = [
    c.rect(
      c.linear([
        [0, p.sky[0]],
        [0.5, mix(p.sky[1], p.sky[2], 0.4)],
        [0.8, p.sky[1]],
        [1, p.near],
      ]),
    ),
    c.glow(light[0], light[1], u * 85, p.glow, 0.95),
  ];
  const layers = 5;
  for (let i = 0; i < layers; i++) {
    const depth = i / (layers - 1);
    const colour = mix(mix(p.sky[2], p.far, 0.45), p.near, depth);
    // Trunks get fewer as they come nearer: a canvas 100 units wide is given 16, 14, 12, 9 and 7
    // slots.
    const count = Math.round((w / u / 100) * (16 - depth * 9));
    const foot = h * (0.58 + depth * 0.2);
    for (let k = 0; k < count; k++) {
      // The jitter stays inside a trunk's own slot, so neighbours keep their order and cannot
      // share a position.
      const x = ((k + random.between(0.1, 0.9)) / count) * w;
      // The clearing around the light widens from 6 units on either side at the back to 27 at the
      // front, which makes the trunks frame it like a tunnel. Skipped trunks use up no further
      // draws.
      const gap = u * (6 + depth * 21);
      if (Math.abs(x - light[0]) < gap) continue;
      const thick = u * (0.8 + depth * 4.4) * random.between(0.7, 1.25);
      const lean = random.between(-1.5, 1.5) * u;
      // The lean moves only the top; the lowest points spread out into roots, which the ground
      // painted after the trunks partly covers.
      drawn.push(
        polygon(
          [
            [x - thick * 0.5 + lean, 0],
            [x + thick * 0.5 + lean, 0],
            [x + thick * 0.62, foot],
            [x + thick * 1.3, foot + thick * 0.5],
            [x - thick * 1.3, foot + thick * 0.5],
            [x - thick * 0.62, foot],
          ],
          colour,
        ),
      );
      for (let b = 0; b < 3; b++) {
        const y = foot * random.between(0.08, 0.6);
        const side = random.next() < 0.5 ? -1 : 1;
        drawn.push(
          polygon(
            [
              [x + lean * 0.5, y],
              [x + side * thick * random.between(3, 6), y - thick * random.between(1.5, 4)],
              [x + lean * 0.5, y + thick * 0.45],
            ],
            colour,
          ),
        );
      }
    }
    drawn.push(
      ground(
        c,
        swell(c, foot, u * 2, 2),
        c.linear([
          [0, colour],
          [0.5, mix(colour, p.near, 0.5)],
        ]),
      ),
    );
    // Haze and light are laid over each finished layer but the nearest, so the farthest trunks are
    // veiled four times and the front ones stay dark.
    if (i < layers - 1)
      drawn.push(
        c.mist(h * 0.3, foot + u * 2, p.sky[2], 0.16),
        c.glow(light[0], light[1] + u * 8, u * 42, p.glow, 0.22),
      );
  }
  // Slightly above the front ground line at 0.78 of the height, so the figure stands in the
  // clearing rather than at its near edge.
  const foot = h * 0.745;
  // The glow and the small circle share one centre beside the walker, and have to move with it if
  // the figure is shifted or resized.
  drawn.push(
    walker(w * 0.5, foot, u * 13, p.near),
    c.glow(w * 0.5 + u * 3.4, foot - u * 5.4, u * 11, p.glow, 1),
    circle(w * 0.5 + u * 3.4, foot - u * 5.4, u * 0.8, p.glow),
  );
  // A faint halo 3.4 times as wide goes under each bright dot.
  for (let i = 0; i < 46; i++) {
    const [x, y] = [random.between(0.04, 0.96) * w, random.between(0.2, 0.82) * h];
    const size = u * random.between(0.2, 0.55);
    drawn.push(circle(x, y, size * 3.4, p.glow, 'opacity="0.13"'), circle(x, y, size, p.glow, 'opacity="0.9"'));
  }
  return drawn.join("");
}

export function house(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p } = c;
  const [x, moon] = [w * 0.52, u * 33];
  // Lowers the hill by the square of the distance from the house, so it crowns there: at the left
  // edge, 0.52 of the width away, it falls by about 0.11 of the height.
  const hill = swell(c, h * 0.66, u * 1.6, 1).map(([px, py]): Point => [px, py + ((px - x) / w) ** 2 * h * 0.4]);
  // Measured on the bent hill, not on the original swell, or the house would not match the ground.
  // Walls, trees and windows all take their height from it.
  const foot = heightAt(hill, x) + u;
  const drawn = [
    c.sky(0.75),
    c.stars(90, 0.4),
    c.glow(x, h * 0.42, u * 90, p.glow, 0.5),
    circle(
      x,
      h * 0.42,
      moon,
      c.linear([
        [0, p.glow],
        [1, mix(p.glow, p.sky[2], 0.75)],
      ]),
    ),
  ];
  // Thin bars of cloud between 0.36 and 0.57 of the height, painted after the moon so that they
  // cross its face.
  for (let i = 0; i < 7; i++) {
    const y = h * (0.36 + i * 0.035);
    drawn.push(
      c.rect(
        mix(p.sky[1], p.sky[2], 0.5),
        x - u * c.random.between(12, 70),
        y,
        u * c.random.between(30, 74),
        u * c.random.between(0.5, 1.7),
        `rx="${n(u)}" opacity="0.3"`,
      ),
    );
  }
  drawn.push(
    ground(c, ridge(c, h * 0.68, u * 6), mix(p.far, p.near, 0.35)),
    c.mist(h * 0.58, h * 0.78, p.sky[2], 0.35),
  );
  drawn.push(
    bareTree(c, x - u * 24, foot + u * 3.2, u * 44, p.near),
    bareTree(c, x + u * 26, foot + u * 4, u * 32, p.near),
  );
  // Takes its measures in units, with left counted from the middle of the house. The bottom
  // reaches 3 units below the foot, where the hill will cover it, and the eaves stand out by 1.4.
  const wall = (left: number, width: number, height: number, roof: number) => {
    const l = x + u * left;
    const r = l + u * width;
    const top = foot - u * height;
    return polygon(
      [
        [l, foot + u * 3],
        [l, top],
        [l - u * 1.4, top + u * 0.4],
        [(l + r) / 2, top - u * roof],
        [r + u * 1.4, top + u * 0.4],
        [r, top],
        [r, foot + u * 3],
      ],
      p.near,
    );
  };
  // The three parts overlap in one colour and merge into a single silhouette, the narrow one
  // rising as a tower.
  drawn.push(wall(-12, 13, 15, 10), wall(-1, 13, 11, 7), wall(-5, 6, 23, 9));
  drawn.push(c.rect(p.near, x + u * 7.4, foot - u * 20, u * 2, u * 8));
  // left and up give the upper left corner of the window, from the middle and the foot of the
  // house. Only a lit one gets a glow, laid under the pane.
  const pane = (left: number, up: number, lit: boolean) => {
    const [px, py] = [x + u * left, foot - u * up];
    const colour = lit ? p.accent : mix(p.near, p.far, 0.4);
    const bars = `M${n(px + u * 1.1)} ${n(py)}v${n(u * 3.4)}M${n(px)} ${n(py + u * 1.7)}h${n(u * 2.2)}`;
    return (
      (lit ? c.glow(px + u * 1.1, py + u * 1.7, u * 11, p.accent, 0.75) : "") +
      c.rect(lit ? mix(p.accent, p.glow, 0.6) : colour, px, py, u * 2.2, u * 3.4) +
      path(bars, "none", `stroke="${p.near}" stroke-width="${n(u * 0.3)}"`)
    );
  };
  // The lit window is centred on the tower: it starts at -3.1 and is 2.2 wide, so its middle is
  // -2, like that of a wall from -5 to 1.
  drawn.push(pane(-9.6, 11, false), pane(-3.1, 21, true), pane(-9.6, 5.5, false), pane(4.4, 8, false));
  // Painted last to hide the lower ends of the walls and trees.
  drawn.push(
    ground(
      c,
      hill,
      c.linear([
        [0, mix(p.near, p.far, 0.16)],
        [0.4, p.near],
      ]),
    ),
  );
  return drawn.join("");
}

/** Leaves and flowers that frame an open middle. */
export function botanic(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const [cx, cy] = [w / 2, h * (c.isTall ? 0.4 : 0.5)];
  const drawn = [
    c.rect(
      c.radial(
        [
          [0, mix(p.sky[1], p.sky[2], 0.55)],
          [0.55, p.sky[1]],
          [1, p.sky[0]],
        ],
        [0.5, cy / h, 0.75],
      ),
    ),
    c.glow(cx, cy, u * 62, p.glow, 0.7),
    circle(cx, cy, u * 25, p.glow),
  ];
  // The leaf is drawn lying along the x axis from its stem, then moved and turned, so the angle is
  // where its tip points. wide is a share of the length, which keeps the shape at any size.
  const leaf = (x: number, y: number, length: number, angle: number, colour: string, wide: number) => {
    const vein = mix(colour, p.glow, 0.3);
    const ribs = Array.from({ length: 6 }, (_, i) => {
      const at = length * (0.16 + i * 0.13);
      // Half a sine wave over the length makes the ribs short near stem and tip and longest in the
      // middle, inside the curved edge.
      const reach = length * wide * Math.sin((at / length) * Math.PI) * 0.8;
      return `M${n(at)} 0l${n(length * 0.09)} ${n(reach)}M${n(at)} 0l${n(length * 0.09)} ${n(-reach)}`;
    }).join("");
    return (
      `<g transform="translate(${n(x)} ${n(y)}) rotate(${n(angle)})">` +
      path(
        `M0 0C${n(length * 0.25)} ${n(-length * wide * 1.5)} ${n(length * 0.7)} ${n(-length * wide * 1.2)} ${n(length)} 0C${n(length * 0.7)} ${n(length * wide * 1.2)} ${n(length * 0.25)} ${n(length * wide * 1.5)} 0 0Z`,
        colour,
      ) +
      path(`M0 0H${n(length * 0.96)}${ribs}`, "none", `stroke="${vein}" stroke-width="${n(u * 0.16)}" opacity="0.55"`) +
      "</g>"
    );
  };
  // Petals are leaves turned by a seventh of a circle each, with every other one a little paler;
  // the centre covers the point where they meet.
  const flower = (x: number, y: number, size: number, colour: string) =>
    Array.from({ length: 7 }, (_, i) =>
      leaf(x, y, size, (i * 360) / 7 + 12, mix(colour, p.paper, (i % 2) * 0.16), 0.27),
    ).join("") +
    circle(x, y, size * 0.2, p.near) +
    circle(x, y, size * 0.11, p.glow);
  // Rings go outwards and get darker, each painted over the one before. Sideways they reach about
  // 0.48, 0.57 and 0.66 of the width from the middle, so the outer two start beyond the edges and
  // only their tips come in.
  for (let ring = 0; ring < 3; ring++) {
    const tone = [mix(p.far, p.sky[1], 0.3), mix(p.far, p.near, 0.45), p.near][ring]!;
    const count = 26;
    for (let i = 0; i < count; i++) {
      const angle = (i / count) * Math.PI * 2 + random.between(-0.1, 0.1);
      const reach = 0.92 + ring * 0.17;
      const x = cx + Math.cos(angle) * w * 0.52 * reach;
      const y = cy + Math.sin(angle) * (c.isTall ? h * 0.41 : h * 0.58) * reach;
      // The direction to the middle in degrees, swung by up to 48 either way so that the leaves do
      // not line up like spokes.
      const inward = (Math.atan2(cy - y, cx - x) * 180) / Math.PI + random.between(-48, 48);
      drawn.push(
        leaf(
          x,
          y,
          u * random.between(24, 38),
          inward,
          mix(tone, i % 4 === 0 ? p.accent : tone, 0.25),
          random.between(0.14, 0.25),
        ),
      );
    }
  }
  // Shares of width and height, all near the rim, so the flowers leave the disc in the middle
  // free.
  const blooms: Point[] = [
    [0.13, 0.16],
    [0.86, 0.24],
    [0.1, 0.56],
    [0.9, 0.6],
    [0.7, 0.07],
    [0.25, 0.7],
  ];
  for (const [bx, by] of blooms)
    drawn.push(
      flower(
        bx * w,
        by * h,
        u * random.between(8, 13.5),
        random.pick([p.accent, p.glow, mix(p.accent, p.sky[1], 0.4)]),
      ),
    );
  return drawn.join("");
}

export function cranes(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  // The bird is about 208 wide in its own coordinates and scaled by size / 100, so a size of 36
  // units spans some 75. Stroke-free shapes let it scale without changing line widths.
  const crane = (x: number, y: number, size: number, tilt: number) => {
    const s = size / 100;
    return (
      `<g transform="translate(${n(x)} ${n(y)}) rotate(${tilt}) scale(${n(s)})">` +
      path("M-60 6C-30 -2 -8 -6 14 0C34 -6 52 -18 74 -20L96 -17L74 -14C54 -10 38 4 18 12C0 18 -26 14 -60 6Z", p.paper) +
      path("M-8 2C-18 -40 -42 -74 -88 -92C-70 -62 -60 -34 -30 8Z", p.paper) +
      path("M12 2C20 -42 6 -84 -16 -112C-16 -70 -22 -30 -12 6Z", mix(p.paper, p.sky[1], 0.14)) +
      path(
        "M-88 -92C-70 -62 -62 -40 -46 -14L-58 -30C-70 -50 -78 -70 -88 -92ZM-16 -112C-14 -84 -18 -60 -19 -38L-24 -62Z",
        p.near,
      ) +
      path("M-58 5L-112 14L-60 9Z", p.near) +
      circle(73, -18, 4.6, p.accent) +
      "</g>"
    );
  };
  const drawn = [
    c.rect(
      c.linear([
        [0, mix(p.sky[2], p.paper, 0.5)],
        [0.6, p.sky[2]],
        [1, mix(p.sky[1], p.sky[2], 0.5)],
      ]),
    ),
    circle(
      w * 0.5,
      h * 0.34,
      u * 33,
      c.linear([
        [0, p.accent],
        [1, p.sky[1]],
      ]),
    ),
  ];
  // Rows come down the picture, growing flatter and darker, with mist between them. The birds
  // follow afterwards and so fly in front of all the hills.
  for (let i = 0; i < 4; i++)
    drawn.push(
      ground(
        c,
        ridge(c, h * (0.56 + i * 0.07), u * (12 - i * 2), 0.42),
        mix(mix(p.sky[2], p.paper, 0.3), p.sky[0], 0.12 + i * 0.24),
      ),
      c.mist(h * (0.56 + i * 0.07), h * (0.65 + i * 0.07), p.paper, 0.3),
    );
  drawn.push(
    crane(w * 0.44, h * 0.36, u * 36, -10),
    crane(w * 0.72, h * 0.22, u * 20, -16),
    crane(w * 0.24, h * 0.19, u * 15, -6),
  );
  drawn.push(specks(c, 150, 0.85, [0.15, 0.55], "#ffffff", 0.8));
  for (let i = 0; i < 30; i++) {
    // Stalks grow in the left 22% or the right 20% of the width, keeping the middle clear.
    const x = random.next() < 0.5 ? random.between(0, w * 0.22) : random.between(w * 0.8, w);
    const top = h * random.between(0.62, 0.78);
    drawn.push(
      path(
        `M${n(x)} ${n(h)}Q${n(x)} ${n(h * 0.85)} ${n(x + u * random.between(-6, 8))} ${n(top)}`,
        "none",
        `stroke="${p.near}" stroke-width="${n(u * 0.5)}"`,
      ),
    );
  }
  return drawn.join("");
}

export function papercut(c: Canvas): string {
  const { width: w, height: h, unit: u, colours: p, random } = c;
  const [cx, cy] = [w / 2, h * (c.isTall ? 0.4 : 0.48)];
  const tones = [
    mix(p.sky[2], p.paper, 0.6),
    p.sky[2],
    mix(p.sky[2], p.sky[1], 0.5),
    p.sky[1],
    mix(p.sky[1], p.sky[0], 0.5),
    p.sky[0],
  ];
  const drawn = [c.rect(tones[0]!), c.glow(cx, cy, u * 60, p.glow, 1), circle(cx, cy - u * 5, u * 15, p.accent)];
  // Made before the paler hill behind it although it is painted later, so swapping the two would
  // exchange their random shapes. The trees below need its points.
  const scenery = swell(c, cy + u * 16, u * 4, 1.5);
  drawn.push(ground(c, swell(c, cy + u * 8, u * 5, 1.2), mix(p.sky[2], p.far, 0.5)));
  for (let i = -4; i <= 4; i++) {
    const x = cx + i * u * 8 + random.between(-2, 2) * u;
    // The middle tree is left out to keep the disc visible. Its position has already used a draw
    // by then.
    if (i === 0) continue;
    const size = u * random.between(5, 10);
    const foot = heightAt(scenery, x);
    drawn.push(
      c.rect(p.near, x - u * 0.35, foot - size * 1.5, u * 0.7, size * 1.8),
      circle(x, foot - size * 1.6, size * 0.62, random.pick([p.far, p.accent, p.sky[1]])),
    );
  }
  drawn.push(ground(c, scenery, p.far));
  // Sheets with an ever larger hole, each casting a shadow on the one below.
  for (let i = 1; i < tones.length; i++) {
    // From 32.6 units for the first sheet to 63 for the fifth. As later sheets lie on top, the
    // growing holes leave the rims of those beneath showing as steps.
    const radius = u * (25 + i * 7.6);
    const phase = random.between(0, 7);
    // The edge waves five and nine times around, whole numbers, so the last point meets the first
    // without a jump. Together the waves change the radius by at most 12%.
    const hole = Array.from({ length: 72 }, (_, k) => {
      const a = (k / 72) * Math.PI * 2;
      const r = radius * (1 + 0.07 * Math.sin(a * 5 + phase) + 0.05 * Math.sin(a * 9 + phase * 2));
      return `${n(cx + Math.cos(a) * r * (c.isTall ? 1 : 1.55))} ${n(cy + Math.sin(a) * r * (c.isTall ? 1.12 : 0.86))}`;
    }).join("L");
    // The returned text closes the path's data with a quote and opens a transform, whose own
    // closing quote comes from path. It depends on path writing its first argument unescaped
    // between quotes. The sheet extends a full picture beyond each side, so a shifted shadow shows
    // no outer edge.
    const sheet = (dx: number, dy: number) =>
      `M${-w} ${-h}H${n(w * 2)}V${n(h * 2)}H${-w}ZM${hole}Z" transform="translate(${n(dx)} ${n(dy)})`;
    // Even-odd filling is what cuts the hole: sheet and hole run in the same direction, so the
    // default rule would fill both. Two shadows, one farther off and fainter, go under the sheet
    // and therefore before it.
    drawn.push(path(sheet(u * 0.7, u * 2), "#000000", 'fill-rule="evenodd" opacity="0.13"'));
    drawn.push(path(sheet(u * 0.3, u * 1), "#000000", 'fill-rule="evenodd" opacity="0.18"'));
    drawn.push(path(sheet(0, 0), tones[i]!, 'fill-rule="evenodd"'));
  }
  return drawn.join("");
}
