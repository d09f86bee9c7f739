/*
 * Tells links to web pages from direct links to media, going by the host and the ending of the
 * path.
 */
import { webAddress } from "../../shared/web_address.ts";

const mediaExtensions = new Set(
  "mp4 m4v mkv avi mov webm ts m2ts wmv flv 3gp mp3 aac m4a flac wav ogg opus m3u8 mpd ism torrent".split(" "),
);

/** A page of a named site, whose path is no media file. */
export function isWebPageLink(text: string): boolean {
  const address = webAddress(text.trim());
  if (!address) return false;
  const { hostname, pathname } = address;
  if (!hostname.includes(".") || /^\d+(\.\d+){3}$/.test(hostname)) return false;
  // Only the last segment counts: "/a.b/film.MP4" gives "mp4" and is refused, "/watch" gives an
  // empty ending and passes.
  const [, extension = ""] = /\.([^./]*)$/.exec(pathname.slice(pathname.lastIndexOf("/"))) ?? [];
  return !mediaExtensions.has(extension.toLowerCase());
}
