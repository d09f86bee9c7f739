/*
 * Fills in a whole cast request from the few fields that a caller knows, with neutral values for
 * the rest.
 */
import type { CastMediaRequest } from "../../cast/models/cast_media_request.ts";

/**
 * These four have no neutral value, so the caller must give them.
 */
type Given = Pick<CastMediaRequest, "mediaId" | "title" | "kind" | "mimeType"> & Partial<CastMediaRequest>;

/** For what comes from no title's list of sources. */
export function directCastRequest(given: Given): CastMediaRequest {
  // `given` is spread last and wins over the defaults; even a key that holds undefined replaces
  // its default.
  return {
    url: null,
    localPath: null,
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
    ...given,
  };
}
