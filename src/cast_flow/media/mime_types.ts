/*
 * Chooses a MIME type from a told format, an extension or the path of an address, and tells
 * whether a request is an HLS playlist. Options and data sources are judged separately: an address
 * ending in ".mp3" gives MP4 for an option but "audio/mpeg" for a data source. What is not
 * recognised is taken for MP4.
 */
import type { CastMediaRequest } from "../../cast/models/cast_media_request.ts";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { dashType, hlsType } from "../../shared/playlist_types.ts";

const mp4 = "video/mp4";

/** Of films that are one file; those of another extension are taken for MP4. */
const mimeOfFile: Readonly<Record<string, string>> = {
  mkv: "video/x-matroska",
  webm: "video/webm",
  mp3: "audio/mpeg",
  aac: "audio/aac",
  m4a: "audio/mp4",
  flac: "audio/flac",
  wav: "audio/wav",
  ogg: "audio/ogg",
};

/** Playlists are also served as text files. */
const mimeOfAddress: Readonly<Record<string, string>> = { ...mimeOfFile, m3u8: hlsType, txt: hlsType, mpd: dashType };

/** Of a local file or one in a torrent, which is never a playlist. */
export function castMimeForExtension(extension: string): string {
  // The extension must come in lower case and without its dot, as castExtensionOf gives it; "MKV"
  // would be taken for MP4.
  return find({ ...mimeOfFile, m4v: "video/x-m4v", ts: "video/mp2t", m2ts: "video/mp2t" }, extension);
}

/** In lower case, without the dot; "" when there is none. */
export function castExtensionOf(url: string, fallbackName: string): string {
  const path = URL.parse(url)?.pathname ?? url;
  const name = path.includes(".") ? path : fallbackName;
  return name.includes(".") ? name.slice(name.lastIndexOf(".") + 1).toLowerCase() : "";
}

export function mimeTypeForOption({ url, videoFormat, videoExtension }: InfoMedia): string {
  const extension = videoExtension?.toLowerCase();
  const path = pathOf(url ?? "");
  // Either the told extension or the path is enough. When they disagree, the order of the checks
  // below decides: "mkv" told for a path ending in ".m3u8" still gives HLS.
  const is = (wanted: string) => extension === wanted || path.endsWith(`.${wanted}`);
  if (videoFormat === "hls") return hlsType;
  if (videoFormat === "dash") return dashType;
  if (is("m3u8") || path.endsWith(".txt")) return hlsType;
  if (is("mpd")) return dashType;
  if (is("mkv")) return "video/x-matroska";
  return is("webm") ? "video/webm" : mp4;
}

export function mimeTypeForDataSource({ url, videoFormat, videoExtension }: TarvixDataSource): string {
  if (videoFormat === "hls") return hlsType;
  if (videoFormat === "dash") return dashType;
  return find(mimeOfAddress, videoExtension?.toLowerCase() ?? castExtensionOf(url, url));
}

export function isHlsRequest({ url, mimeType, streamFormat }: CastMediaRequest): boolean {
  const format = streamFormat?.trim().toLowerCase();
  const type = mimeType.trim().toLowerCase();
  // DASH is ruled out first, so a request told to be "dash" stays so even when its path ends in
  // ".txt".
  if (format === "dash" || type === dashType) return false;
  return format === "hls" || type.includes("mpegurl") || /\.(m3u8|txt)$/.test(pathOf(url ?? ""));
}

function find(types: Readonly<Record<string, string>>, extension: string): string {
  // Only own keys count; an extension such as "constructor" would otherwise find a member
  // inherited from the prototype.
  return Object.hasOwn(types, extension) ? types[extension]! : mp4;
}

function pathOf(url: string): string {
  return (URL.parse(url)?.pathname ?? "").toLowerCase();
}
