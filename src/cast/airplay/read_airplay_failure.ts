/*
 * Hands a failed answer to the shared reader of cast failures, with a localized sentence about the
 * AirPlay command.
 */
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import type { CastFailure } from "../models/cast_failure.ts";
import { readCastFailure } from "../models/read_failure.ts";

export function readAirPlayFailure(told: Readonly<Record<string, unknown>>): CastFailure {
  return readCastFailure(told, pick("Falló el comando AirPlay.", "The AirPlay command failed."));
}
