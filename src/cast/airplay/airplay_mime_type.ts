import { dashType, hlsType } from "../../shared/playlist_types.ts";
import type { CastMediaRequest } from "../models/cast_media_request.ts";

/** What kind of playlist the source is counts more than what it says it is. */
export function airPlayMimeType({ streamFormat, mimeType }: CastMediaRequest, url: string): string {
  const format = streamFormat?.toLowerCase();
  const path = (URL.parse(url)?.pathname ?? "").toLowerCase();
  if (format === "hls" || /\.(m3u8|txt)$/.test(path)) return hlsType;
  if (format === "dash" || path.endsWith(".mpd")) return dashType;
  return mimeType;
}
