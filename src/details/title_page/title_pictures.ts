import { tmdbImageUrl } from "../../shared/items/index.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";
import type { PictureAddress } from "./details_backdrop.tsx";

const none: PictureAddress = { src: null };

/** Wide enough for the screen it shows on. */
export function wideUrl(path: string): string {
  return tmdbImageUrl(path, innerWidth > 780 ? "w1280" : "w780");
}

export function backdropOf(details: Item, item: ItemBox): PictureAddress {
  const path = details.backdropPath ?? item.backdropPath;
  return path ? { src: wideUrl(path) } : none;
}

/** At the size in which lists show it, so that it is there at once. */
export function posterOf(details: Item, routeItem: ItemBox, item: ItemBox): PictureAddress {
  const path = details.posterPath ?? routeItem.posterPath;
  if (path) return { src: tmdbImageUrl(path, "w220_and_h330_face") };
  return item.imageUrl ? { src: item.imageUrl, headers: item.headersImg } : none;
}
