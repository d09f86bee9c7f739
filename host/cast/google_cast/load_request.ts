/*
 * Turns a cast load into the LOAD message for a receiver. Times go from milliseconds to seconds,
 * subtitles become text tracks numbered by their place in the list, and optional fields are left
 * out rather than sent empty.
 */
import type { CastLoad } from "../../../src/shared/channels/cast.ts";
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";

const genericMetadata = 0;

/** The load as receivers take it. */
export function loadRequest(load: CastLoad): JsonObject {
  const { subtitles, durationMs } = load;
  // The first default subtitle wins, and -1 means there is none. Track ids start at 1, so a
  // default at index 0 gives track 1, the same number that the tracks below get from their index.
  const active = subtitles.findIndex(({ isDefault }) => isDefault);
  return {
    type: "LOAD",
    autoplay: true,
    currentTime: load.positionMs / 1000,
    // Even an empty list would hide the subtitles inside the film
    ...(active >= 0 && { activeTrackIds: [active + 1] }),
    media: {
      contentId: load.url,
      contentUrl: load.url,
      contentType: load.mimeType,
      streamType: "BUFFERED",
      ...(durationMs !== null && { duration: durationMs / 1000 }),
      ...(load.hlsSegmentFormat && { hlsSegmentFormat: load.hlsSegmentFormat }),
      ...(load.hlsVideoSegmentFormat && { hlsVideoSegmentFormat: load.hlsVideoSegmentFormat }),
      metadata: {
        metadataType: genericMetadata,
        title: load.title,
        ...(load.subtitle && { subtitle: load.subtitle }),
        ...(load.imageUrl && { images: [{ url: load.imageUrl }] }),
      },
      tracks: subtitles.map(({ url, label, language, mimeType }, index) => ({
        trackId: index + 1,
        type: "TEXT",
        subtype: "SUBTITLES",
        trackContentId: url,
        trackContentType: mimeType,
        name: label,
        language,
      })),
    },
  };
}
