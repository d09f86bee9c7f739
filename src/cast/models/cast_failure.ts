/*
 * Defines the error of casting, which carries one of a fixed list of codes beside its text, so
 * that callers can branch on the code and leave the message to people.
 */
import { ExplainedError } from "../../ui_kit/texts/reason_text.ts";

export const castErrorCodes = [
  "unavailable",
  "discoveryFailed",
  "connectionFailed",
  "connectionLost",
  "unsupportedMedia",
  "gatewayFailed",
  "loadFailed",
  "commandFailed",
  "timeout",
  "cancelled",
  "unknown",
] as const;
export type CastErrorCode = (typeof castErrorCodes)[number];

export class CastFailure extends ExplainedError {
  override readonly name = "CastFailure";
  readonly errorCode: CastErrorCode;
  readonly retryable: boolean;

  constructor(errorCode: CastErrorCode, message: string, options: { cause?: unknown; retryable?: boolean } = {}) {
    super(message, { cause: options.cause });
    this.errorCode = errorCode;
    // A failure counts as final unless its creator says otherwise.
    this.retryable = options.retryable ?? false;
  }

  override toString(): string {
    return `CastFailure(${this.errorCode}): ${this.message}`;
  }
}
