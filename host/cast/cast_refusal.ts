/*
 * Carries the reason for a refused command from where it is thrown, as `CastRefused`, to the plain
 * object that the asking side gets from `refusalOf`.
 */
import type { CastRefusal } from "../../src/shared/channels/cast.ts";
import { errorText } from "../../src/shared/log.ts";

/** A command that could not be done; `errorCode` is the name of a `CastErrorCode`. */
export class CastRefused extends Error {
  readonly errorCode: string;
  readonly retryable: boolean;

  constructor(errorCode: string, message: string, retryable = false) {
    super(message);
    this.errorCode = errorCode;
    this.retryable = retryable;
  }
}

/**
 * Anything else that was thrown gets the code `otherwise` and isn't retryable.
 */
export function refusalOf(error: unknown, otherwise = "commandFailed"): CastRefusal {
  return error instanceof CastRefused
    ? { ok: false, errorCode: error.errorCode, message: error.message, retryable: error.retryable }
    : { ok: false, errorCode: otherwise, message: errorText(error), retryable: false };
}
