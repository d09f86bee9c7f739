/*
 * Answers picture requests by drawing SVG markup from the file name and turning it into a JPEG or
 * PNG of the wanted size. pictureReply checks the path and size, looks for a stored file, and
 * otherwise lets markupOf choose the composition and render rasterise it. Drawings in progress are
 * shared through a map, so simultaneous requests for one file cause one rendering. Finished
 * pictures are stored by size and file name; failing to store them is logged and does not fail the
 * request.
 */
import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import sharp from "sharp";
import { companies, networks } from "../catalogue/names.ts";
import { personById } from "../catalogue/people.ts";
import { episodeCountOf } from "../catalogue/seasons.ts";
import { collections, titleByKey } from "../catalogue/titles.ts";
import { notFound, type Reply } from "../reply.ts";
import { backdropMarkup, brandMarkup, collectionMarkup, logoMarkup, posterMarkup } from "./compositions.ts";
import { brandPath } from "./pictures.ts";
import { portraitMarkup } from "./portraits.ts";

/** Part of the cache's folder: raise it whenever pictures change. */
const cacheName = "pictures-1";
const largestSide = 2000;

/**
 * Keyed by the finished path, because a brand's name cannot be recovered from it once accents and
 * capitals are gone.
 */
const brands = new Map([...companies, ...networks].map((name) => [brandPath(name), name]));

/** The markup of a picture by its file name, null when there is none of that name. */
function markupOf(file: string): string | null {
  const brand = brands.get(`/${file}`);
  if (brand) return brandMarkup(brand);
  // "series-12-season-2-es.jpg" gives the key "series-12", the part "season" and the details "2"
  // and "es". Without a match the key is empty, and the lookups below find nothing.
  const [, key = "", rest = ""] = /^((?:film|series|person|collection)-\d+)-([\w-]+)\.\w+$/.exec(file) ?? [];
  const [kind, id] = key.split("-");
  const [part = "", ...details] = rest.split("-");
  if (kind === "person") {
    const person = personById.get(Number(id));
    const variant = Number(part);
    return person && variant >= 1 && variant <= person.portraits ? portraitMarkup(person, variant) : null;
  }
  const language = details.at(-1);
  const isLanguage = language === "es" || language === "en";
  const collection = collections.find((one) => one.key === key);
  if (collection) {
    if (part === "backdrop") return collectionMarkup(collection, "backdrop");
    return part === "poster" && isLanguage ? collectionMarkup(collection, language) : null;
  }
  const title = titleByKey.get(key);
  if (!title) return null;
  if (part === "backdrop" && /^[1-9]$/.test(details[0] ?? "")) return backdropMarkup(title, details[0]!);
  if (part === "logo" && isLanguage) return logoMarkup(title, language);
  if (part === "poster" && (isLanguage || language === "xx")) return posterMarkup(title, language);
  if (title.kind === "movie") return null;
  // A missing number becomes NaN, which fails the comparisons below and so leads to null.
  const [season, episode] = [Number(details[0]), Number(details[1])];
  if (part === "season" && isLanguage && season <= title.seasonCount) return posterMarkup(title, language, season);
  // The stills of long series repeat after a while.
  if (part === "still" && episode >= 1 && episode <= episodeCountOf(title, season)) {
    // Season 7, episode 30 becomes "still 2 5", the same picture as season 2, episode 5.
    return backdropMarkup(title, `still ${season % 5} ${episode % 25}`);
  }
  return null;
}

type Size = { width?: number; height?: number };

/** "w500", "h632", "w220_and_h330_face", "original"; null for anything else. */
function sizeOf(name: string): Size | null {
  if (name === "original") return {};
  const [, width, height, only] = /^(?:w(\d{2,4})(?:_and_h(\d{2,4})\w*)?|h(\d{2,4}))$/.exec(name) ?? [];
  // An absent height turns into NaN and then into undefined, so it is not mistaken for a side.
  const size = { width: width ? Number(width) : undefined, height: Number(height ?? only) || undefined };
  const sides = [size.width, size.height].filter((side) => side !== undefined);
  return sides.length > 0 && sides.every((side) => side <= largestSide) ? size : null;
}

/** Fine grain keeps soft gradients from showing steps, and looks like print. */
const grainSide = 256;
const grain = Buffer.alloc(grainSide * grainSide * 4);
// A fixed start value gives the same grain in every process. Pixels are black or white with an
// opacity of at most 15 out of 255.
for (let i = 0, state = 1; i < grain.length; i += 4) {
  state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
  grain.fill(state & 0x10000 ? 255 : 0, i, i + 3);
  grain[i + 3] = (state >> 20) & 15;
}

async function render(markup: string, size: Size, type: "jpeg" | "png"): Promise<Buffer> {
  // Relies on the markup's opening tag ending in width and height; markup without that pair would
  // throw here.
  const [, width, height] = /width="(\d+)" height="(\d+)">/.exec(markup)!.map(Number) as [number, number, number];
  // The larger ratio wins, so the drawing covers the wanted area: 300 by 300 from 1000 by 1500 is
  // drawn at 300 by 450 and cut later. With no size given the ratio is 0 and falls back to 1.
  const scale = Math.max((size.width ?? 0) / width, (size.height ?? 0) / height) || 1;
  const [w, h] = [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
  // Drawn at its final size at once: much quicker than shrinking a large picture.
  let picture = sharp(Buffer.from(markup.replace(/width="\d+" height="\d+">/, `width="${w}" height="${h}">`)));
  // PNGs keep their transparency, so they skip the flattening and the grain.
  if (type === "png")
    return picture
      .resize(size.width ?? null, size.height ?? null, { fit: "inside" })
      .png()
      .toBuffer();
  picture = picture.flatten();
  // sharp refuses an overlay larger than the picture, so small pictures go without grain.
  if (Math.min(w, h) >= grainSide) {
    const raw = { width: grainSide, height: grainSide, channels: 4 } as const;
    picture = picture.composite([{ input: grain, raw, tile: true }]);
  }
  // Cutting to shape has to follow the grain, which needs the whole picture.
  if (size.width && size.height && (size.width !== w || size.height !== h)) {
    const whole = await picture.png({ compressionLevel: 0 }).toBuffer();
    picture = sharp(whole).resize(size.width, size.height, { fit: "cover" });
  }
  return picture.jpeg({ quality: 88, chromaSubsampling: "4:4:4" }).toBuffer();
}

const running = new Map<string, Promise<Buffer>>();

/** Answers "/t/p/<size>/<file>"; each picture is drawn once and then kept in the data folder. */
export async function pictureReply(pathname: string, dataDir: string): Promise<Reply> {
  // Neither part can contain a slash, and the file has just the dot of its extension, so the
  // joined path stays within the cache folder.
  const [, sizeName = "", file = ""] = /^\/t\/p\/(\w+)\/([\w-]+\.(?:jpg|png))$/.exec(pathname) ?? [];
  const size = sizeOf(sizeName);
  if (!size) return notFound;
  const type = file.endsWith(".png") ? "png" : "jpeg";
  const reply = (body: Buffer): Reply => ({
    status: 200,
    type: `image/${type}`,
    body,
    headers: { "cache-control": "public, max-age=86400" },
  });
  const kept = join(dataDir, cacheName, sizeName, file);
  try {
    return reply(await readFile(kept));
  } catch {
    // Not drawn yet.
  }
  // Nothing is awaited between this lookup and the set below, so two requests cannot both start
  // the same drawing.
  let drawing = running.get(kept);
  if (!drawing) {
    const markup = markupOf(file);
    if (markup === null) return notFound;
    drawing = render(markup, size, type).then(async (picture) => {
      await keep(kept, picture);
      return picture;
    });
    running.set(kept, drawing);
    // Forgetting the promise once it settles lets a failed drawing be tried again. The empty catch
    // silences only this side chain; the error still reaches the awaiting requests.
    drawing.finally(() => running.delete(kept)).catch(() => {});
  }
  return reply(await drawing);
}

/** A full disk costs the cache, not the picture. */
async function keep(file: string, picture: Buffer): Promise<void> {
  try {
    await mkdir(dirname(file), { recursive: true });
    // Written under another name and then renamed, so a reader does not meet a half-written
    // picture.
    await writeFile(`${file}.part`, picture);
    await rename(`${file}.part`, file);
  } catch (error) {
    console.error(`Could not keep ${file}: ${error}`);
  }
}
