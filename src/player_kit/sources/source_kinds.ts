import { percentDecoded } from "../../shared/web_address.ts";

export const dataSourceTypes = ["network", "file", "memory", "torrent"] as const;
export type TarvixDataSourceType = (typeof dataSourceTypes)[number];

export const videoFormats = ["dash", "hls", "ss", "other"] as const;
export type TarvixVideoFormat = (typeof videoFormats)[number];

/** A magnet link, or the address or path of a .torrent file. */
export function isTorrentUri(text: string): boolean {
  const address = text.trim().toLowerCase();
  return address.startsWith("magnet:") || address.endsWith(".torrent") || address.includes(".torrent?");
}

/** False for addresses and torrents; a drive letter may stand before "://". */
export function isLocalMediaPath(text: string): boolean {
  const path = text.trim().toLowerCase();
  if (path === "" || path.startsWith("magnet:") || path.endsWith(".torrent")) return false;
  return !path.includes("://") || /^[a-z]:[\\/]/.test(path);
}

/** Without the dot; null when there is none. */
export function fileExtension(name: string): string | null {
  const dot = name.lastIndexOf(".");
  return dot < 0 || dot === name.length - 1 ? null : name.slice(dot + 1);
}

export function withoutQuery(address: string): string {
  return address.split("?")[0]!.split("#")[0]!;
}

/** Of a path, or of the address of a document. */
export function fileNameOfPlace(place: string): string {
  const name = place.split(/[\\/]/).at(-1)!;
  return place.startsWith("content://") ? percentDecoded(name) : name;
}
