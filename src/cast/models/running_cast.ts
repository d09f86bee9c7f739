import type { CastDevice } from "./cast_device.ts";
import type { CastGatewaySession } from "./cast_gateway_session.ts";
import type { CastMediaRequest } from "./cast_media_request.ts";

/** What a receiver was given, and how far it was last. Times in milliseconds. */
export interface RunningCast {
  readonly device: CastDevice;
  /** Of the receiver, where it has one. */
  readonly sessionId: string | null;
  /** As the receiver got it. */
  readonly media: CastMediaRequest;
  readonly gatewaySession: CastGatewaySession | null;
  readonly position: number;
  readonly duration: number | null;
  /** The receiver plays on by itself, and is not connected. */
  readonly isLeft: boolean;
}
