/*
 * Builds the addresses of a title's page and of a trailer's watch page, player and picture. Each
 * function reads the shared services at the moment of the call, so setOutsideServices affects only
 * addresses built after it.
 */
import type { Item } from "../../shared/messages/index.ts";

interface OutsideServices {
  readonly titleSite: string;
  readonly videoSite: string;
  readonly videoPictures: string;
}

let services: OutsideServices = {
  titleSite: "https://www.themoviedb.org",
  videoSite: "https://www.youtube.com",
  videoPictures: "https://i.ytimg.com",
};

/** Settings; an empty address changes nothing. None ends in a slash. */
export function setOutsideServices(next: OutsideServices): void {
  // Empty entries must go before the merge, or they would overwrite the address in use. With only
  // videoSite filled in, titleSite and videoPictures keep their values.
  const given = Object.entries(next).filter(([, address]) => address);
  services = { ...services, ...Object.fromEntries(given) };
}

/**
 * A type of "movie" with id 5 ends in "/movie/5". The id isn't checked here; a caller has to rule
 * out titles without a page.
 */
export function titlePageUrl({ type, id }: Item): string {
  return `${services.titleSite}/${type}/${id}`;
}

/**
 * Encoding keeps a character such as "&" inside the key from starting another parameter.
 */
export function trailerWatchUrl(key: string): string {
  return `${services.videoSite}/watch?v=${encodeURIComponent(key)}`;
}

/** The video site's player alone; it starts by itself, with English captions. */
export function trailerPlayerUrl(key: string): string {
  const options = "autoplay=1&cc_load_policy=1&cc_lang_pref=en&playsinline=1";
  return `${services.videoSite}/embed/${encodeURIComponent(key)}?${options}`;
}

export function trailerPictureUrl(key: string): string {
  return `${services.videoPictures}/vi/${encodeURIComponent(key)}/hqdefault.jpg`;
}
