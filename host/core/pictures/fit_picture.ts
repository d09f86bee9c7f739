import type { Sharp } from "sharp";

export interface PictureLimits {
  readonly width: number | null;
  readonly height: number | null;
}

// A picture of 8000 by 8000 takes 256 MB when it is unpacked.
const maxPixels = 64_000_000;
// Of a WebP picture.
const largestSide = 16_383;
const quality = 86;
/** Sixty of them on a page must not fill its memory. */
export const largestPicture = 2 * 1024 * 1024;

/** The library is loaded with the first picture, not with the host. */
let loaded: Promise<(input: Uint8Array) => Sharp> | null = null;

async function load(draws: boolean): Promise<(input: Uint8Array) => Sharp> {
  const { default: sharp } = await import("sharp");
  if (!draws) sharp.block({ operation: ["VipsForeignLoadSvg"] });
  sharp.concurrency(1);
  sharp.cache(false);
  return (input) => sharp(input, { limitInputPixels: maxPixels, autoOrient: true, failOn: "truncated" });
}

/**
 * The picture within the limits and `largestPicture`, in its proportions and never enlarged. One that already fits and
 * that browsers show stays as it is. Throws when the bytes are no picture. `draws`: this process takes SVG pictures, too.
 */
export async function fitPicture(bytes: Uint8Array, limits: PictureLimits, draws = false): Promise<Uint8Array> {
  loaded ??= load(draws);
  const picture = (await loaded)(bytes);
  const { format, compression, autoOrient, hasAlpha } = await picture.metadata();
  const width = limits.width || Number.POSITIVE_INFINITY;
  const height = limits.height || Number.POSITIVE_INFINITY;
  const shown = ["jpeg", "png", "webp", "gif"].includes(format) || compression === "av1";
  const fits = autoOrient.width <= width && autoOrient.height <= height;
  if (shown && fits && bytes.length <= largestPicture) return bytes;

  const pack = (share: number) => {
    const resized = picture.clone().resize({
      width: Math.ceil(Math.min(width, autoOrient.width, largestSide) * share),
      height: Math.ceil(Math.min(height, autoOrient.height, largestSide) * share),
      fit: "inside",
      withoutEnlargement: true,
    });
    return hasAlpha ? resized.webp({ quality, effort: 2 }).toBuffer() : resized.jpeg({ quality }).toBuffer();
  };
  for (let share = 1; ; ) {
    const packed = await pack(share);
    if (packed.length <= largestPicture) return packed;
    share *= 0.9 * Math.sqrt(largestPicture / packed.length);
  }
}
