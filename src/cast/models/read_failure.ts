/*
 * Builds failures from a code and English words, which `pick` receives together with a Spanish
 * sentence for that code. What a receiver's side reports arrives as an untyped record and is first
 * reduced to a known code, a message and a retry flag.
 */
import { textOr } from "../../shared/json/value_or_default.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import { type CastErrorCode, CastFailure, castErrorCodes } from "./cast_failure.ts";

/**
 * The record type demands an entry for each code, so a new code doesn't compile until it has its
 * sentence here.
 */
const spanishReasons: Readonly<Record<CastErrorCode, string>> = {
  unavailable: "El receptor no está disponible.",
  discoveryFailed: "No se pudo buscar receptores.",
  connectionFailed: "No se pudo conectar con el receptor.",
  connectionLost: "Se perdió la conexión con el receptor.",
  unsupportedMedia: "El receptor no admite este contenido.",
  gatewayFailed: "No se pudo preparar la fuente para el receptor.",
  loadFailed: "El receptor no pudo reproducir el contenido.",
  commandFailed: "El receptor rechazó la orden.",
  timeout: "El receptor no respondió a tiempo.",
  cancelled: "La orden fue reemplazada por otra.",
  unknown: "El receptor informó de un error.",
};

/** For one whose own words are English. */
export function castFailure(
  code: CastErrorCode,
  english: string,
  options: { cause?: unknown; retryable?: boolean } = {},
): CastFailure {
  // The Spanish sentence depends on the code alone, so details in the English words don't appear
  // in it.
  return new CastFailure(code, pick(spanishReasons[code], english), options);
}

/** The failure that a refusal or a report tells, whose own words are English; `otherwise` is the text of one without. */
export function readCastFailure(told: Readonly<Record<string, unknown>>, otherwise: string): CastFailure {
  const code = memberOr<CastErrorCode>(castErrorCodes, told.errorCode, "unknown");
  const message = textOr(told.message, null);
  // Only a literal true counts; 1 or "true" gives false.
  const options = { retryable: told.retryable === true };
  // `otherwise` is used as it stands, without a Spanish counterpart. For example, `{ errorCode:
  // "busy", retryable: 1 }` gives the code "unknown", not retryable, with `otherwise` as its text.
  return message === null ? new CastFailure(code, otherwise, options) : castFailure(code, message, options);
}

/** The member of that very name. */
export function memberOr<T extends string>(members: readonly T[], name: unknown, otherwise: T): T {
  return members.find((member) => member === name) ?? otherwise;
}
