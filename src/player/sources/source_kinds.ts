export const dataSourceTypes = ["network", "file", "memory", "torrent"] as const;
export type TarvixDataSourceType = (typeof dataSourceTypes)[number];

export const videoFormats = ["dash", "hls", "ss", "other"] as const;
export type TarvixVideoFormat = (typeof videoFormats)[number];

/** A magnet link, or the address or path of a .torrent file. */
export function isTorrentUri(text: string): boolean {
  const address = text.trim().toLowerCase();
  return address.startsWith("magnet:") || address.endsWith(".torrent") || address.includes(".torrent?");
}
