import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import * as fontkit from "fontkit";
import { n } from "./design.ts";

/**
 * Words are drawn as outlines: a new machine may have no fonts at all, and the width of every line has to be known
 * so that no title is ever cut off.
 */
const files = {
  serif: "@fontsource/playfair-display/files/playfair-display-latin-800-normal.woff",
  italic: "@fontsource/playfair-display/files/playfair-display-latin-600-italic.woff",
  condensed: "@fontsource/oswald/files/oswald-latin-700-normal.woff",
  narrow: "@fontsource/oswald/files/oswald-latin-400-normal.woff",
  sans: "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2",
  light: "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2",
} as const;
export type Face = keyof typeof files;
const weights: Partial<Record<Face, number>> = { sans: 900, light: 300 };

const fonts = new Map<Face, fontkit.Font>();
const locate = createRequire(import.meta.url).resolve;

function fontOf(face: Face): fontkit.Font {
  let font = fonts.get(face);
  if (!font) {
    font = fontkit.create(readFileSync(locate(files[face]))) as fontkit.Font;
    const weight = weights[face];
    if (weight) font = font.getVariation({ wght: weight });
    fonts.set(face, font);
  }
  return font;
}

const outlines = new Map<string, string>();

export type Line = {
  /** In units of the type size. */
  width: number;
  capHeight: number;
  /** The markup with its baseline starting at the point. */
  at(x: number, y: number, size: number, fill: string, more?: string): string;
};

/** `tracking` is the extra space between letters, in type sizes. */
export function lineOf(text: string, face: Face, tracking = 0): Line {
  const font = fontOf(face);
  const known = [...text]
    .map((sign) =>
      font.hasGlyphForCodePoint(sign.codePointAt(0)!) ? sign : sign.normalize("NFD").replace(/\p{M}/gu, ""),
    )
    .join("");
  const run = font.layout(known);
  const space = tracking * font.unitsPerEm;
  let x = 0;
  const glyphs = run.glyphs.map((glyph, index) => {
    const key = `${face} ${glyph.id}`;
    let outline = outlines.get(key);
    if (outline === undefined) outlines.set(key, (outline = glyph.path.toSVG()));
    const place = x + run.positions[index]!.xOffset;
    x += run.positions[index]!.xAdvance + space;
    return outline ? `<path transform="translate(${n(place)} 0)" d="${outline}"/>` : "";
  });
  const width = (x - space) / font.unitsPerEm;
  return {
    width,
    capHeight: (font.capHeight || font.unitsPerEm * 0.7) / font.unitsPerEm,
    at: (left, baseline, size, fill, more = "") => {
      const scale = size / font.unitsPerEm;
      return `<g transform="translate(${n(left)} ${n(baseline)}) scale(${scale.toFixed(5)} ${(-scale).toFixed(5)})" fill="${fill}" ${more}>${glyphs.join("")}</g>`;
    },
  };
}

export type TitleStyle = {
  face: Face;
  capitals: boolean;
  tracking: number;
  /** Baseline to baseline, in cap heights. */
  leading: number;
  /** Every line as wide as the box, for faces that carry it. */
  filled: boolean;
  align: "left" | "centre";
};

export type Box = { x: number; y: number; width: number; height: number };
export type Block = { markup: (fill: string, more?: string) => string; box: Box };

/** All ways to put words on up to four lines. */
function arrangements(words: string[]): string[][] {
  const found: string[][] = [];
  for (let breaks = 0; breaks < 2 ** (words.length - 1); breaks++) {
    const lines = [words[0]!];
    words.slice(1).forEach((word, index) => {
      if (breaks & (1 << index)) lines.push(word);
      else lines[lines.length - 1] += ` ${word}`;
    });
    if (lines.length <= 4) found.push(lines);
  }
  return found;
}

/** The title as large as it fits into the box, standing on its lower edge. */
export function titleBlock(title: string, style: TitleStyle, box: Box): Block {
  const text = style.capitals ? title.toUpperCase() : title;
  // Accents on capitals need room below the line above.
  const leading = style.leading + (style.capitals && /[ÁÉÍÓÚÑ]/.test(text.slice(text.indexOf(" "))) ? 0.2 : 0);
  let best: { lines: Line[]; sizes: number[]; height: number; score: number } | null = null;
  const known = new Map<string, Line>();
  const laidOut = (line: string) => {
    const own = known.get(line) ?? lineOf(line, style.face, style.tracking);
    known.set(line, own);
    return own;
  };
  for (const arrangement of arrangements(text.split(" "))) {
    const lines = arrangement.map(laidOut);
    const widest = Math.max(...lines.map((line) => line.width));
    const largest = box.width / widest;
    let sizes = lines.map((line) => (style.filled ? Math.min(box.width / line.width, largest * 2.1) : largest));
    const heightOf = (all: number[]) =>
      lines.reduce((sum, line, i) => sum + line.capHeight * all[i]! * (i === 0 ? 1 : leading), 0);
    const shrink = Math.min(1, box.height / heightOf(sizes));
    sizes = sizes.map((size) => size * shrink);
    const smallest = Math.min(...sizes);
    // Large letters first; then lines of like length, and no little word alone on a line.
    const evenness = Math.min(...lines.map((line) => line.width)) / widest;
    const score = smallest * (0.8 + 0.2 * evenness) + (style.filled ? heightOf(sizes) * 0.12 : 0);
    if (!best || score > best.score) best = { lines, sizes, height: heightOf(sizes), score };
  }
  const { lines, sizes, height } = best!;
  const widths = lines.map((line, i) => line.width * sizes[i]!);
  const width = Math.max(...widths);
  const left = style.align === "left" ? box.x : box.x + (box.width - width) / 2;
  const top = box.y + box.height - height;
  return {
    box: { x: left, y: top, width, height },
    markup: (fill, more = "") => {
      let y = top;
      return lines
        .map((line, i) => {
          y += line.capHeight * sizes[i]! * (i === 0 ? 1 : leading);
          const x = style.align === "left" ? left : box.x + (box.width - widths[i]!) / 2;
          return line.at(x, y, sizes[i]!, fill, more);
        })
        .join("");
    },
  };
}
