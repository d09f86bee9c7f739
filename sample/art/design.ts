/*
 * Provides the palettes, the names of scenes, and the `Canvas` with the small functions that write
 * SVG shapes as strings. Shapes are returned to the caller, while gradients and clip paths are
 * stored in the canvas and referred to by id. A finished picture therefore needs both: the joined
 * shapes and the definitions gathered while they were made. Chance comes from one `Random` on the
 * canvas, so the order of drawing calls affects the outcome.
 */
import type { Random } from "../catalogue/random.ts";
import type { Colour } from "./colour.ts";

/**
 * Colours have to be written as "#rrggbb": `mix` and `brightness` read the digits at fixed places,
 * and a short form such as "#fff" would give them NaN.
 */
export type Palette = {
  /** From the top of the sky to the horizon. */
  sky: [Colour, Colour, Colour];
  /** Silhouettes, the nearest darkest. */
  far: Colour;
  /**
   * Also the ink on paper-like posters, and the shade behind pale lettering on the others.
   */
  near: Colour;
  /** Sun, moon and lamps. */
  glow: Colour;
  accent: Colour;
  /**
   * Pale in each palette; mixed with white, it becomes the ink of titles on dark shades.
   */
  paper: Colour;
};

export const palettes = {
  dusk: {
    sky: ["#1d1a45", "#8a3f7a", "#ff9a6b"],
    far: "#6a3a74",
    near: "#150f2b",
    glow: "#ffd9a0",
    accent: "#ff6f59",
    paper: "#fff1e0",
  },
  ember: {
    sky: ["#1c0b12", "#7d1d1f", "#f0682c"],
    far: "#7a2420",
    near: "#16070b",
    glow: "#ffc46b",
    accent: "#ff4b2b",
    paper: "#fbe8d3",
  },
  teal: {
    sky: ["#06222f", "#0f5a66", "#7cc9b4"],
    far: "#1e6a72",
    near: "#04161f",
    glow: "#f4f0c8",
    accent: "#f2a65a",
    paper: "#eef6ee",
  },
  rose: {
    sky: ["#3a1030", "#b23a5f", "#ffb7a8"],
    far: "#96375c",
    near: "#240a20",
    glow: "#ffe6d6",
    accent: "#f6c453",
    paper: "#fff0ec",
  },
  ink: {
    sky: ["#060a16", "#14284a", "#4a7396"],
    far: "#21405f",
    near: "#040710",
    glow: "#dbe9f5",
    accent: "#e25d4c",
    paper: "#e9eef4",
  },
  sand: {
    sky: ["#8a4b2a", "#d99a5b", "#f8e0af"],
    far: "#c07f4c",
    near: "#3a1c14",
    glow: "#fff6dc",
    accent: "#1f6f78",
    paper: "#fbf0da",
  },
  moss: {
    sky: ["#0f2a22", "#3f7a4c", "#cfe08a"],
    far: "#37704a",
    near: "#0a1b16",
    glow: "#fbf6c4",
    accent: "#f08a4b",
    paper: "#f4f6e1",
  },
  violet: {
    sky: ["#120a2e", "#4b2a8c", "#d77bd0"],
    far: "#4a2d86",
    near: "#0b0620",
    glow: "#ffe3f4",
    accent: "#53e0d0",
    paper: "#f3ecfb",
  },
  ice: {
    sky: ["#123a5c", "#5f9fc4", "#e2f1f4"],
    far: "#6c9fbd",
    near: "#0d2438",
    glow: "#ffffff",
    accent: "#e4572e",
    paper: "#f1f8fa",
  },
  gold: {
    sky: ["#0b1230", "#27356b", "#e6a84a"],
    far: "#2c3a68",
    near: "#070b1e",
    glow: "#ffe39a",
    accent: "#f4b942",
    paper: "#fdf3d9",
  },
  coral: {
    sky: ["#0d4a5c", "#3aa6a1", "#ffd3b0"],
    far: "#2d8a8d",
    near: "#0a2d3a",
    glow: "#fff3de",
    accent: "#ff6b5e",
    paper: "#fff5ea",
  },
  neon: {
    sky: ["#0a0620", "#3b0f6b", "#ff2e88"],
    far: "#3a1670",
    near: "#05030f",
    glow: "#ffd1f0",
    accent: "#19e3ff",
    paper: "#f7eaff",
  },
  mist: {
    sky: ["#33474f", "#83999b", "#dfe3d8"],
    far: "#74898c",
    near: "#16242a",
    glow: "#fbf7e4",
    accent: "#c8452f",
    paper: "#f2f1e8",
  },
  sun: {
    sky: ["#e8452c", "#f79a2e", "#ffe08a"],
    far: "#e0662c",
    near: "#2a1436",
    glow: "#fffbe6",
    accent: "#1c7c8c",
    paper: "#fff6dd",
  },
  night: {
    sky: ["#04081c", "#10264f", "#3c5f8f"],
    far: "#1b3560",
    near: "#02040d",
    glow: "#fdf1c9",
    accent: "#f0b35a",
    paper: "#eef1f8",
  },
} satisfies Record<string, Palette>;
/**
 * `satisfies` checks each palette but keeps the literal keys, so this union follows the object by
 * itself.
 */
export type PaletteName = keyof typeof palettes;

/**
 * `scenes` is indexed by these names, and the first word of a title's `look` is cast to them
 * unchecked.
 */
export type SceneName =
  | "botanic"
  | "bridge"
  | "city"
  | "contours"
  | "cranes"
  | "cups"
  | "curtain"
  | "deco"
  | "deep"
  | "dunes"
  | "flight"
  | "forest"
  | "hive"
  | "house"
  | "lighthouse"
  | "orbit"
  | "papercut"
  | "profile"
  | "ridges"
  | "road"
  | "sea"
  | "shapes"
  | "stairs"
  | "street"
  | "sunken"
  | "track"
  | "vinyl"
  | "window";

/** What a scene draws on: a size, colours, chance, and the gradients it has asked for. */
export class Canvas {
  readonly width: number;
  readonly height: number;
  readonly colours: Palette;
  /**
   * Each draw moves it on, so one more draw in a scene changes everything drawn after it.
   */
  readonly random: Random;
  /** A hundredth of the shorter side. */
  readonly unit: number;
  /**
   * Only ever appended to: the position of an entry is its id.
   */
  readonly #definitions: string[] = [];

  constructor(width: number, height: number, colours: Palette, random: Random) {
    this.width = width;
    this.height = height;
    this.colours = colours;
    this.random = random;
    this.unit = Math.min(width, height) / 100;
  }

  /**
   * A square canvas doesn't count as tall.
   */
  get isTall(): boolean {
    return this.height > this.width;
  }

  /**
   * Holds what has been defined up to the moment of reading, so read it after the last drawing
   * call.
   */
  get definitions(): string {
    return `<defs>${this.#definitions.join("")}</defs>`;
  }

  /**
   * The first entry becomes "d0", the next "d1". `build` must not call `define` itself: the length
   * grows only after `build` returns, so both would get the same id. Ids are unique within one
   * canvas only.
   */
  define(build: (id: string) => string): string {
    const id = `d${this.#definitions.length}`;
    this.#definitions.push(build(id));
    return `url(#${id})`;
  }

  /** Stops are [offset, colour, opacity]. The direction is that of a unit square. */
  linear(stops: Stop[], [x1, y1, x2, y2] = [0, 0, 0, 1]): string {
    return this.define(
      (id) =>
        `<linearGradient id="${id}" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}">${stops.map(stopMarkup).join("")}</linearGradient>`,
    );
  }

  /**
   * Centre and radius are shares of the shape that is filled, not canvas units: the default
   * reaches from the middle of its box to the sides.
   */
  radial(stops: Stop[], [cx, cy, r] = [0.5, 0.5, 0.5]): string {
    return this.define(
      (id) =>
        `<radialGradient id="${id}" cx="${cx}" cy="${cy}" r="${r}">${stops.map(stopMarkup).join("")}</radialGradient>`,
    );
  }

  /**
   * The result belongs in a `clip-path` attribute, not in a fill.
   */
  clip(content: string): string {
    return this.define((id) => `<clipPath id="${id}">${content}</clipPath>`);
  }

  /**
   * The default height is that of the canvas whatever `y` is, so a rectangle moved down runs past
   * the lower edge unless it is given its own. `more` goes into the tag as it stands.
   */
  rect(fill: string, x = 0, y = 0, width = this.width, height = this.height, more = ""): string {
    return `<rect x="${n(x)}" y="${n(y)}" width="${n(width)}" height="${n(height)}" fill="${fill}" ${more}/>`;
  }

  /** The whole canvas in the palette's sky. */
  sky(horizon = 1): string {
    // Below the horizon the last colour simply goes on. With a horizon of 0.6, the middle colour
    // sits at 0.33 and the last one at 0.6.
    const { sky } = this.colours;
    return this.rect(
      this.linear([
        [0, sky[0]],
        [horizon * 0.55, sky[1]],
        [horizon, sky[2]],
      ]),
    );
  }

  /** A soft light around a point. */
  glow(x: number, y: number, radius: number, colour = this.colours.glow, strength = 0.8): string {
    // Falls steeply at first and then slowly: a strength of 0.8 is down to 0.36 at a quarter of
    // the radius. It ends at 0, so the circle shows no rim.
    const fill = this.radial([
      [0, colour, strength],
      [0.25, colour, strength * 0.45],
      [0.6, colour, strength * 0.12],
      [1, colour, 0],
    ]);
    return circle(x, y, radius, fill);
  }

  stars(count: number, depth = 0.6): string {
    // Takes four numbers from `random` for each star, so another count also changes what is drawn
    // later. On a poster the unit is 10, which gives radii from 0.5 to 2.2.
    return Array.from({ length: count }, () => {
      const size = this.random.between(0.05, 0.22) * this.unit;
      const at = [this.random.between(0, this.width), this.random.between(0, this.height * depth)] as const;
      return circle(at[0], at[1], size, "#ffffff", `opacity="${n(this.random.between(0.25, 0.95))}"`);
    }).join("");
  }

  /** Mist that is thickest at its lower edge. */
  mist(top: number, bottom: number, colour: Colour, strength = 0.6): string {
    // `bottom` has to lie below `top`, as their difference is the height.
    return this.rect(
      this.linear([
        [0, colour, 0],
        [1, colour, strength],
      ]),
      0,
      top,
      this.width,
      bottom - top,
    );
  }
}

/** The picture's markup. Drawing comes first: it collects the gradients that the definitions hold. */
export function finished(c: Canvas, drawing: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${c.width} ${c.height}" width="${c.width}" height="${c.height}">${c.definitions}${drawing}</svg>`;
}

type Stop = [offset: number, colour: Colour, opacity?: number];
/**
 * A stop without an opacity is opaque.
 */
const stopMarkup = ([offset, colour, opacity = 1]: Stop) =>
  `<stop offset="${n(offset)}" stop-color="${colour}" stop-opacity="${n(opacity)}"/>`;

/** Numbers short enough to keep the markup small. */
export const n = (value: number): string => String(Math.round(value * 100) / 100);

export const circle = (x: number, y: number, radius: number, fill: string, more = ""): string =>
  `<circle cx="${n(x)}" cy="${n(y)}" r="${n(radius)}" fill="${fill}" ${more}/>`;

export const path = (d: string, fill: string, more = ""): string => `<path d="${d}" fill="${fill}" ${more}/>`;

export type Point = [x: number, y: number];
/**
 * Straight lines, closed by Z: the points (0, 0), (10, 0) and (10, 5) become "M0 0L10 0L10 5Z".
 */
export const polygon = (points: Point[], fill: string, more = ""): string =>
  path(`M${points.map(([x, y]) => `${n(x)} ${n(y)}`).join("L")}Z`, fill, more);

/** A closed curve through the points, without corners. */
export function smoothClosed(points: Point[]): string {
  // Wraps around at both ends. The lowest index asked for is -1, so adding the length once is
  // enough to keep the remainder from being negative.
  const at = (index: number) => points[(index + points.length) % points.length]!;
  const curves = points.map((_, i) => {
    const [before, from, to, after] = [at(i - 1), at(i), at(i + 1), at(i + 2)];
    // The handles lie a sixth of the way between a point's two neighbours, in the same direction
    // on both sides of it, which is why no corner appears. With `before` (0, 0), `from` (6, 0) and
    // `to` (6, 6), the first handle is (7, 1).
    const first: Point = [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6];
    const second: Point = [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6];
    return `C${[first, second, to].map(([x, y]) => `${n(x)} ${n(y)}`).join(" ")}`;
  });
  // Needs at least one point: an empty list throws here.
  return `M${n(points[0]![0])} ${n(points[0]![1])}${curves.join("")}Z`;
}
