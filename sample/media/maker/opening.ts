/*
 * Makes the first seconds of a title's film: its artwork moves between two black bars while the
 * title fades in, and at the end the picture fades to black. The costly drawing is done once,
 * before the first frame; after that each frame copies rows out of one of four artworks, blends
 * the lettering over them and darkens the result. The steps need this order, as they all work on
 * one buffer, and the fresh copy is what clears away the title and the shade of the frame before.
 */
import sharp from "sharp";
import { backdropMarkup, logoMarkup, lookOf } from "../../art/compositions.ts";
import { palettes } from "../../art/design.ts";
import { type Edition, openingSeconds } from "../edition.ts";
import type { Pictures } from "./film.ts";
import { frameRate, type Size } from "./frame_look.ts";
import { Planes } from "./planes.ts";
import { encodePlanes, type VideoCodec } from "./video.ts";

const frames = openingSeconds * frameRate;

/**
 * The camera rises over the artwork by half rows. Colours stand on every other row only, so that four drawings, each half
 * a row lower, give all its places.
 */
const stepsPerRow = 2;
const drawings = 2 * stepsPerRow;

/** 0 before the first moment, 1 after the second. */
const between = (seconds: number, from: number, to: number) => Math.min(1, Math.max(0, (seconds - from) / (to - from)));

const pixelsOf = (markup: string) => sharp(Buffer.from(markup)).ensureAlpha().raw().toBuffer();

/** The artwork, with a shade below for the title to stand on. */
function drawArtwork({ title }: Edition, { width, height }: Size, planes: Planes): Promise<Buffer[]> {
  const { near } = palettes[lookOf(title).palette];
  const stop = (offset: number, opacity: number) =>
    `<stop offset="${offset}" stop-color="${near}" stop-opacity="${opacity}"/>`;
  const shade = `<linearGradient id="shade" x2="0" y2="1">${stop(0.42, 0)}${stop(0.72, 0.6)}${stop(1, 0.9)}</linearGradient>
    <rect width="1920" height="1080" fill="url(#shade)"/></svg>`;
  const markup = backdropMarkup(title, "1").replace("</svg>", shade);
  const drawn = Array.from({ length: drawings }, async (_, step) => {
    // Half rows of the picture in units of the artwork, which is 1080 high: at a height of 540 the
    // four drawings begin 0, 1, 2 and 3 units lower, that is 0 to 1.5 rows.
    const lower = (step / stepsPerRow) * (1080 / height);
    const view = `viewBox="0 ${lower} 1920 1080" width="${width}" height="${height}" preserveAspectRatio="none">`;
    return planes.convert(await pixelsOf(markup.replace(/viewBox="0 0 1920 1080"[^>]*>/, view)));
  });
  return Promise.all(drawn);
}

/** A small picture with the place of its corner on a large one; `opacity` is that of its pixels, 0 to 256. */
type Lettering = { planes: Planes; picture: Buffer; opacity: Uint16Array; left: number; top: number };

/** The title, for the lower left corner. */
async function drawLettering({ title, language }: Edition, { width, height, bar }: Size): Promise<Lettering> {
  const logo = logoMarkup(title, language);
  const [, logoWidth, logoHeight] = /width="(\d+)" height="(\d+)">/.exec(logo)!.map(Number);
  const scale = Math.min((width * 0.46) / logoWidth!, (height * 0.27) / logoHeight!);
  // The nearest even number. Size and place have to be even, since a colour value covers two
  // pixels each way and writeTitle halves them to find its rows and columns.
  const even = (value: number) => 2 * Math.round(value / 2);
  const box = { width: even(logoWidth! * scale), height: even(logoHeight! * scale) };
  const planes = new Planes(box);
  const sized = `width="${box.width}" height="${box.height}">`;
  const pixels = await pixelsOf(logo.replace(/width="\d+" height="\d+">/, sized));
  const picture = planes.convert(pixels);
  planes.free();
  // 255 becomes 256, so that a solid pixel at full strength makes 65536 in writeTitle, and the
  // shift by 16 there gives exactly the letter's value.
  const opacity = Uint16Array.from({ length: box.width * box.height }, (_, at) => (pixels[at * 4 + 3]! * 256) / 255);
  return { planes, picture, opacity, left: even(width * 0.055), top: even(height * 0.93 - bar - box.height) };
}

/** `strength` is 0 to 256. */
function writeTitle(picture: Buffer, { rows, begins }: Planes, lettering: Lettering, strength: number): void {
  const { planes, picture: letters, opacity, left, top } = lettering;
  for (let plane = 0; plane < 3; plane++) {
    const step = plane === 0 ? 1 : 2;
    const row = rows[step - 1]!;
    // Runs on from row to row without being set anew: the lettering has no gaps between rows, and
    // its even width gives as many steps as a row has bytes.
    let from = planes.begins[plane]!;
    for (let y = 0; y < planes.height; y += step) {
      let to = begins[plane]! + ((top + y) / step) * row + left / step;
      for (let x = 0; x < planes.width; x += step, from++, to++) {
        const share = opacity[y * planes.width + x]! * strength;
        picture[to]! += ((letters[from]! - picture[to]!) * share) >> 16;
      }
    }
  }
}

/** Brings a picture closer to black; `light` is 0 to 256. */
function darken(picture: Buffer, black: Buffer, light: number): void {
  // Black is 16 for light and 128 for colour, so it is the distance from black that shrinks, not
  // the value. Light of 235 at half strength becomes 16 + 109 = 125.
  for (let at = 0; at < picture.length; at++) {
    picture[at] = black[at]! + (((picture[at]! - black[at]!) * light) >> 8);
  }
}

async function* draw(edition: Edition, size: Size): AsyncGenerator<Buffer> {
  const planes = new Planes(size);
  const [artwork, lettering] = await Promise.all([drawArtwork(edition, size, planes), drawLettering(edition, size)]);
  planes.free();
  const black = planes.black();
  const picture = planes.black();
  // Counted in half rows. It stops two rows short, so that the lower drawings never show the rows
  // where they run past the artwork's edge.
  const way = (2 * size.bar - 2) * stepsPerRow;
  for (let frame = 0; frame < frames; frame++) {
    const seconds = frame / frameRate;
    const place = Math.round(way * (1 - frame / frames));
    for (let plane = 0; plane < 3; plane++) {
      const [begin, end] = [planes.begins[plane]!, planes.begins[plane + 1]!];
      const step = plane === 0 ? 1 : 2;
      const row = planes.rows[step - 1]!;
      const bar = (size.bar / step) * row;
      // Place 7 takes drawing 3, which is 1.5 rows lower, and starts 2 rows down: 3.5 rows in all.
      // Going by two rows at a time keeps the halved offset for colour whole.
      const from = begin + ((Math.floor(place / drawings) * 2) / step) * row;
      artwork[place % drawings]!.copy(picture, begin + bar, from, from + end - begin - 2 * bar);
    }
    const strength = Math.round(256 * between(seconds, 1, 2));
    if (strength > 0) writeTitle(picture, planes, lettering, strength);
    const light = Math.round(256 * (1 - between(seconds, openingSeconds - 0.7, openingSeconds - 0.1)));
    if (light < 256) darken(picture, black, light);
    // The same buffer every time: whoever takes it has to be done with it before asking for the
    // next.
    yield picture;
  }
}

/** A title's artwork, moving gently, with its name. */
export function opening(edition: Edition, size: Size, codec: VideoCodec): Pictures {
  return encodePlanes(codec, size, draw(edition, size));
}
