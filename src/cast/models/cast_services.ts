import type { CastDevice } from "./cast_device.ts";
import type { CastMediaRequest, CastSubtitleTrack } from "./cast_media_request.ts";
import type { EventStream } from "./cast_protocol_controller.ts";

/** How a receiver reaches a source that it can't read itself. */
export interface CastGatewaySession {
  readonly sessionId: string;
  readonly url: string;
  readonly subtitles: readonly CastSubtitleTrack[];
  readonly gatewayMimeType: string | null;
  readonly hlsSegmentFormat: string | null;
  readonly hlsVideoSegmentFormat: string | null;
}

/** A sound or subtitle that the gateway found in a source. */
export interface CastGatewayTrack {
  readonly id: string;
  readonly label: string;
  readonly language: string;
  readonly isDefault: boolean;
}

/** Passes on what receivers can't read themselves. */
export interface CastSenderGateway {
  openGatewaySession(request: CastMediaRequest, receiver: CastDevice): Promise<CastGatewaySession>;
  /** Answers the gateway's status text. */
  renewGatewaySource(sessionId: string, url: string, headers: Readonly<Record<string, string>> | null): Promise<string>;
  releaseGatewaySession(sessionId: string): Promise<void>;
}

/** The way to AirPlay receivers. */
export interface DesktopCastLink {
  readonly events: EventStream<Readonly<Record<string, unknown>>>;
  /** Fails with a `CastFailure`. */
  sendDesktopCastCommand(
    name: string,
    argumentMap: Readonly<Record<string, unknown>>,
  ): Promise<Readonly<Record<string, unknown>>>;
}
