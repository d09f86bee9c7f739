/*
 * Turns titles and collections into SVG markup for posters, backdrops and logos, and a plain name
 * into a brand mark. A title's `look` names a scene and a palette; the palette and a seed make a
 * `Canvas`, the scene draws on it, and posters get lettering on top. The scene also decides the
 * style of the lettering. Drawing has to be done before `finished` puts the markup together, since
 * the canvas gathers its gradients on the way.
 */
import type { Language } from "../catalogue/names.ts";
import { randomFrom } from "../catalogue/random.ts";
import type { Collection, Title } from "../catalogue/titles.ts";
import { mix } from "./colour.ts";
import { Canvas, finished, type PaletteName, palettes, type SceneName } from "./design.ts";
import { type Box, lineOf, type TitleStyle, titleBlock } from "./lettering.ts";
import { scenes } from "./scenes/index.ts";

const stacked: TitleStyle = {
  face: "condensed",
  capitals: true,
  tracking: 0,
  leading: 1.14,
  filled: true,
  align: "centre",
};
const heavy: TitleStyle = {
  face: "sans",
  capitals: true,
  tracking: -0.03,
  leading: 1.18,
  filled: false,
  align: "left",
};
const classic: TitleStyle = {
  face: "serif",
  capitals: false,
  tracking: -0.005,
  leading: 1.5,
  filled: false,
  align: "centre",
};
const elegant: TitleStyle = {
  face: "italic",
  capitals: false,
  tracking: 0,
  leading: 1.5,
  filled: false,
  align: "centre",
};
const airy: TitleStyle = {
  face: "light",
  capitals: true,
  tracking: 0.2,
  leading: 1.65,
  filled: false,
  align: "centre",
};
const tall: TitleStyle = {
  face: "narrow",
  capitals: true,
  tracking: 0.1,
  leading: 1.4,
  filled: false,
  align: "centre",
};
const engraved: TitleStyle = {
  face: "serif",
  capitals: true,
  tracking: 0.05,
  leading: 1.4,
  filled: false,
  align: "centre",
};

/**
 * The Record type demands an entry for each `SceneName`, so a scene added there doesn't compile
 * until it has a lettering style here.
 */
const styles: Record<SceneName, TitleStyle> = {
  botanic: elegant,
  bridge: tall,
  city: heavy,
  contours: airy,
  cranes: elegant,
  cups: stacked,
  curtain: engraved,
  deco: engraved,
  deep: classic,
  dunes: stacked,
  flight: tall,
  forest: classic,
  hive: heavy,
  house: engraved,
  lighthouse: tall,
  orbit: airy,
  papercut: heavy,
  profile: stacked,
  ridges: classic,
  road: stacked,
  sea: engraved,
  shapes: heavy,
  stairs: tall,
  street: engraved,
  sunken: classic,
  track: stacked,
  vinyl: heavy,
  window: elegant,
};

type Look = { scene: SceneName; palette: PaletteName };
/**
 * Expects exactly two names with one space between them, such as "sea dusk". The cast checks
 * nothing: an unknown name only shows later, when `scenes`, `styles` or `palettes` has no entry
 * for it.
 */
export const lookOf = (title: Title): Look => {
  const [scene, palette] = title.look.split(" ") as [SceneName, PaletteName];
  return { scene, palette };
};

const posterSize = { width: 1000, height: 1500 };
const backdropSize = { width: 1920, height: 1080 };

/**
 * Callers put the kind of picture into the seed, as in "key poster 2", so that chance can fall
 * differently for the poster, the backdrop and each season of one title.
 */
function canvasFor(size: { width: number; height: number }, palette: PaletteName, seed: string): Canvas {
  return new Canvas(size.width, size.height, palettes[palette], randomFrom(seed));
}

/** Half of the pictures are mirrored: it makes two of each lopsided scene. */
function sceneOn(c: Canvas, scene: SceneName): string {
  // Drawn before the scene takes its own numbers from the same source: moving this line would
  // change what every scene gets. Mirrored on a canvas 1000 wide, a point at x = 200 lands at 1000
  // - 200 = 800.
  const mirrored = c.random.next() < 0.5;
  const drawing = scenes[scene](c);
  return mirrored ? `<g transform="translate(${c.width} 0) scale(-1 1)">${drawing}</g>` : drawing;
}

type Words = { title: string; above?: string; below?: string; small?: string };

/**
 * All positions here are fixed for a canvas of 1000 by 1500, so it only suits posters.
 */
function lettered(c: Canvas, scene: SceneName, words: Words): string {
  const p = c.colours;
  // These two scenes get dark letters in the `near` colour; the others get pale ones, over a dark
  // shade that is drawn below.
  const onPaper = scene === "shapes" || scene === "profile";
  const ink = onPaper ? p.near : mix(p.paper, "#ffffff", 0.4);
  const style = styles[scene];
  const bottom = 1315;
  const height = scene === "shapes" ? 205 : 285;
  const box: Box = { x: 80, y: bottom - height, width: 840, height };
  const block = titleBlock(words.title, style, box);
  // Measured from the box that `titleBlock` returns, not from the one it was given. With a block
  // that starts at y = 1100, the shade starts at 830 and is 670 high, down to the edge at 1500.
  const shadeTop = block.box.y - 270;
  const drawn: string[] = [];
  if (scene === "profile")
    drawn.push(
      c.rect(
        c.linear([
          [0, mix(p.paper, p.sky[2], 0.3), 0],
          [0.3, mix(p.paper, p.sky[2], 0.3), 1],
        ]),
        0,
        block.box.y - 280,
        1000,
        1780 - block.box.y,
      ),
    );
  else if (!onPaper)
    drawn.push(
      c.rect(
        c.linear([
          [0, p.near, 0],
          [0.36, p.near, 0.72],
          [0.6, p.near, 0.88],
          [1, p.near, 0.97],
        ]),
        0,
        shadeTop,
        1000,
        1500 - shadeTop,
      ),
    );
  const small = (
    text: string,
    face: "light" | "narrow" | "italic",
    size: number,
    tracking: number,
    y: number,
    colour: string,
  ) => {
    // The division below takes `line.width` as the width at size 1. A line of width 30 asked for
    // at size 35 shrinks to 860 / 30 = 28.67, fills 860 and, when centred, starts at x = 70.
    const line = lineOf(text, face, tracking);
    const fitted = Math.min(size, 860 / line.width);
    const x = style.align === "left" ? box.x + 4 : 500 - (line.width * fitted) / 2;
    return line.at(x, y, fitted, colour);
  };
  // Later markup covers earlier markup, so the letters come after the panel behind them.
  drawn.push(block.markup(ink));
  if (words.above)
    drawn.push(
      small(
        words.above,
        "italic",
        35,
        0,
        block.box.y - 42,
        onPaper ? mix(p.accent, p.near, 0.25) : mix(p.glow, p.accent, 0.15),
      ),
    );
  if (words.below) drawn.push(small(words.below.toUpperCase(), "narrow", 27, 0.14, 1392, ink));
  if (words.small)
    drawn.push(small(words.small.toUpperCase(), "narrow", 19, 0.2, 1438, mix(ink, onPaper ? p.paper : p.near, 0.3)));
  return drawn.join("");
}

export function posterMarkup(title: Title, language: Language | "xx", season?: number): string {
  const { scene, palette } = lookOf(title);
  const c = canvasFor(posterSize, palette, `${title.key} poster ${season ?? ""}`);
  const drawing = sceneOn(c, scene);
  if (language === "xx") return finished(c, drawing);
  // Comes after the return for "xx", so only lettered posters need a Director among the crew;
  // without one this throws.
  const director = title.crew.find((credit) => credit.job === "Director")!.person.name;
  const leads = title.cast.slice(0, 3).map(({ person }) => person.name);
  const by =
    title.kind === "movie" ? { es: "Una película de", en: "A film by" } : { es: "Una serie de", en: "A series by" };
  // Genre 99 moves the director's line to the place of the leading names and leaves the small line
  // out, so that it isn't there twice.
  const words: Words = {
    title: title.title[language],
    above: season ? { es: `Temporada ${season}`, en: `Season ${season}` }[language] : title.tagline[language],
    below: title.genres.includes(99) ? `${by[language]} ${director}` : leads.join("  ·  "),
    small: title.genres.includes(99) ? undefined : `${by[language]} ${director}`,
  };
  return finished(c, drawing + lettered(c, scene, words));
}

export function backdropMarkup(title: Title, variant: string): string {
  const { scene, palette } = lookOf(title);
  const c = canvasFor(backdropSize, palette, `${title.key} backdrop ${variant}`);
  return finished(c, sceneOn(c, scene));
}

export function collectionMarkup(collection: Collection, shape: "backdrop" | Language): string {
  // The last film of the list lends its look, so a collection needs at least one film.
  const { scene, palette } = lookOf(collection.films.at(-1)!);
  const c = canvasFor(shape === "backdrop" ? backdropSize : posterSize, palette, collection.key);
  const drawing = sceneOn(c, scene);
  if (shape === "backdrop") return finished(c, drawing);
  // Cuts at " - " or at the space before "Collection", and the lookahead keeps that word: "Lumora
  // Collection" gives "Lumora" and "Collection". A name with neither has no `kind`, and the line
  // above the title is left out.
  const [name, kind] = collection.name[shape].split(/ - | (?=Collection)/) as [string, string];
  return finished(c, drawing + lettered(c, scene, { title: name, above: kind }));
}

/** The title alone, in white on nothing. */
export function logoMarkup(title: Title, language: Language): string {
  const { scene, palette } = lookOf(title);
  // No scene is drawn on this canvas; it only supplies the definitions for the markup.
  const c = canvasFor({ width: 1000, height: 400 }, palette, title.key);
  const style: TitleStyle = { ...styles[scene], align: "centre" };
  const block = titleBlock(title.title[language], style, { x: 20, y: 20, width: 960, height: 330 });
  const { x, y, width, height } = block.box;
  const margin = 12;
  // Letters such as "g" and "Á" reach beyond the capitals.
  const reach = height * (style.capitals ? 0.1 : 0.16) + 22;
  // The picture is cropped to the letters. For capitals in a box at y = 100 with height 200,
  // `reach` is 20 + 22 = 42, so the view starts at 58 and is 284 high.
  const view = [x - margin, y - reach, width + margin * 2, height + reach * 2].map(Math.round);
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${view.join(" ")}" width="${view[2]}" height="${view[3]}">${c.definitions}${block.markup("#ffffff")}</svg>`;
}

export function brandMarkup(name: string): string {
  const line = lineOf(name, "sans", -0.02);
  // Letters of size 100 with 20 free on either side: a line of width 5 makes a view 540 wide,
  // shown at twice that size.
  const width = Math.ceil(line.width * 100 + 40);
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} 130" width="${width * 2}" height="260">${line.at(20, 96, 100, "#8b93a7")}</svg>`;
}
