import type { ItemBox } from "../../shared/messages/index.ts";

export interface PictureAddress {
  readonly src: string | null;
  readonly headers?: ReadonlyMap<string, string> | null;
}

/** The first of the paths that isn't empty; else the title's own picture, which alone needs its site's headers. */
export function titlePicture(item: ItemBox, ...paths: readonly (string | null)[]): PictureAddress {
  const path = paths.find(Boolean);
  return path ? { src: path } : { src: item.imageUrl || null, headers: item.headersImg };
}
