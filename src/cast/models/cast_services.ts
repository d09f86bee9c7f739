import type { CastDevice } from "./cast_device.ts";
import type { CastGatewaySession } from "./cast_gateway_session.ts";
import type { CastMediaRequest } from "./cast_media_request.ts";
import type { EventStream } from "./cast_protocol_controller.ts";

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
  /** One that was left, or that a page before this one has opened. */
  adoptGatewaySession(session: CastGatewaySession): void;
  /** Answers the gateway's status text. */
  renewGatewaySource(sessionId: string, url: string, headers: Readonly<Record<string, string>> | null): Promise<string>;
  /** The receiver plays on by itself; its session ends once it asks for nothing more. */
  leaveGatewaySession(sessionId: string): Promise<void>;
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
