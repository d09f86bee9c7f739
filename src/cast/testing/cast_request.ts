import { type CastMediaRequest, createCastRequest } from "../models/cast_media_request.ts";

/** A short film in the network that any receiver can read. */
export function castRequest(changes: Partial<CastMediaRequest>): CastMediaRequest {
  const url = "http://192.0.2.9/film.mp4?a=1&b=2";
  return createCastRequest({ mediaId: "film", title: "Film", kind: "remote", url, mimeType: "video/mp4", ...changes });
}
