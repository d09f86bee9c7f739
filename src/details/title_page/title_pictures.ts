import { tmdbImageUrl } from "../../shared/items/index.ts";
import type { Item, ItemBox } from "../../shared/messages/index.ts";
import { type PictureAddress, titlePicture } from "../../ui_kit/index.ts";

/** Wide enough for the screen it shows on. */
export function wideUrl(path: string): string {
  return tmdbImageUrl(path, innerWidth > 780 ? "w1280" : "w780");
}

export function backdropOf(details: Item, item: ItemBox): PictureAddress {
  const path = details.backdropPath || item.backdropPath;
  return { src: path && wideUrl(path) };
}

/** At the size in which lists show it, so that it is there at once. */
export function posterOf(details: Item, routeItem: ItemBox, item: ItemBox): PictureAddress {
  return titlePicture(item, details.posterPath, routeItem.posterPath);
}
