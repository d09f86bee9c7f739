import { textOr } from "../../shared/json/lenient_json.ts";
import { type CastErrorCode, CastFailure, castErrorCodes } from "./cast_failure.ts";

/** The failure that a refusal or a report tells; `otherwise` is the text of one without. */
export function readCastFailure(told: Readonly<Record<string, unknown>>, otherwise: string): CastFailure {
  return new CastFailure(
    memberOr<CastErrorCode>(castErrorCodes, told.errorCode, "unknown"),
    textOr(told.message, otherwise),
    { retryable: told.retryable === true },
  );
}

/** The member of that very name. */
export function memberOr<T extends string>(members: readonly T[], name: unknown, otherwise: T): T {
  return members.find((member) => member === name) ?? otherwise;
}
