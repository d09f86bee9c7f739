import type { CastSubtitleTrack } from "./cast_media_request.ts";

/** How a receiver reaches a source that it can't read itself. */
export interface CastGatewaySession {
  readonly sessionId: string;
  readonly url: string;
  readonly subtitles: readonly CastSubtitleTrack[];
  readonly gatewayMimeType: string | null;
  readonly hlsSegmentFormat: string | null;
  readonly hlsVideoSegmentFormat: string | null;
  /** Files of this device that are kept open for it. */
  readonly leases: readonly string[];
}
