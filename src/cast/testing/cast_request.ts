import type { CastMediaRequest } from "../models/cast_media_request.ts";

/** A short film in the network that any receiver can read. */
export function castRequest(changes: Partial<CastMediaRequest>): CastMediaRequest {
  return {
    mediaId: "film",
    title: "Film",
    kind: "remote",
    url: "http://192.0.2.9/film.mp4?a=1&b=2",
    localPath: null,
    mimeType: "video/mp4",
    streamFormat: null,
    hlsSegmentFormat: null,
    hlsVideoSegmentFormat: null,
    headers: {},
    httpMode: "auto",
    cookieSession: null,
    skipSsl: false,
    forceGateway: false,
    imageUrl: null,
    subtitle: null,
    duration: null,
    startPosition: 0,
    audioTrackId: null,
    hlsSubtitleTrackId: null,
    disableHlsSubtitles: false,
    subtitles: [],
    metadata: {},
    ...changes,
  };
}
