import { CastFailure } from "../../cast/models/cast_failure.ts";
import { castFailure } from "../../cast/models/read_failure.ts";
import type { OriginAuthorizationFailure } from "../gateway/cast_gateway.ts";

const cause = "originAuthorizationFailed";

/** The gateway may no longer read the source, so that the receiver gets nothing either. */
export function originRefusal({ message, statusCode }: OriginAuthorizationFailure): CastFailure {
  return castFailure("gatewayFailed", `${message} (HTTP ${statusCode})`, { cause, retryable: true });
}

export function isOriginRefusal(error: unknown): boolean {
  return error instanceof CastFailure && error.cause === cause;
}
