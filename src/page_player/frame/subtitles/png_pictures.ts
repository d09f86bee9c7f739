import type { SubtitlePicture } from "../../../shared/media_service/index.ts";

type Size = { readonly width: number; readonly height: number };

/** How far above the edge of the film, as a share of its height. */
const margin = 0.04;

/** Places pictures that come without a place at the bottom of the film, each below the one before. */
export function picturesAtBottom(pngs: readonly Uint8Array[], film: Size): SubtitlePicture[] {
  const pictures = pngs.map((png) => ({ png, ...sizeOfPng(png) })).filter(({ width, height }) => width * height > 0);
  const canvasWidth = Math.max(film.width, ...pictures.map(({ width }) => width));
  const canvasHeight = film.height || canvasWidth * (9 / 16);
  let bottom = canvasHeight * (1 - margin);
  return pictures
    .toReversed()
    .map((picture) => {
      bottom -= picture.height;
      return { ...picture, left: (canvasWidth - picture.width) / 2, top: bottom, canvasWidth, canvasHeight };
    })
    .reverse();
}

/** Both stand at the beginning of every PNG file. */
function sizeOfPng(png: Uint8Array): Size {
  if (png.length < 24) return { width: 0, height: 0 };
  const view = new DataView(png.buffer, png.byteOffset);
  return { width: view.getUint32(16), height: view.getUint32(20) };
}
