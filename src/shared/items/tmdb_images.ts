/** Scheme and host of the picture service; a setting. */
let tmdbImageBaseUrl = "https://image.tmdb.org";

export function setTmdbImageBaseUrl(address: string): void {
  tmdbImageBaseUrl = address.replace(/\/+$/, "");
}

/** `size` is a size folder such as "w500". */
export function tmdbImageUrl(path: string, size: string): string {
  return `${tmdbImageBaseUrl}/t/p/${size}${path}`;
}
