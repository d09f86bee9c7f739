/*
 * Turns sources and failures into the words that the user reads while casting, in the language
 * that `pick` settles on. The functions that take an `unknown` error tell cases apart by the code
 * or cause of a `CastFailure`, and what matches no case gets a general text. The first match
 * decides, so the order of the tests matters.
 */
import { CastFailure } from "../../cast/models/cast_failure.ts";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { pick } from "../../ui_kit/index.ts";

/** Which of the title's sources it is. */
export function castOptionDisplayName({ nameExtractor, label, provId }: InfoMedia): string {
  // `||` rather than `??` makes a blank name count as missing: with `nameExtractor` "  " and
  // `label` " HD " the answer is "HD". `provId` is the last resort and isn't trimmed.
  return nameExtractor?.trim() || label.trim() || provId;
}

export function connectionFailedText(): string {
  return pick("No se pudo establecer la conexión.", "The connection could not be established.");
}

export function torrentCastFailureText(error: unknown): string {
  if (codeOf(error) === "timeout") {
    return pick(
      "El receptor no comenzó a reproducir el torrent a tiempo. Los fragmentos iniciales ya estaban preparados; prueba nuevamente o elige otra calidad si ese televisor no admite el formato.",
      "The receiver did not start playing the torrent in time. The initial fragments were already prepared; try again or choose another quality if that TV does not support the format.",
    );
  }
  if (isConnectionFailure(error)) return connectionFailedText();
  return pick(
    "No se pudo transmitir el torrent. El teléfono debe permanecer en la misma red que el receptor y el torrent debe tener semillas.",
    "The torrent could not be cast. The phone must remain on the same network as the receiver and the torrent must have seeds.",
  );
}

export function fileTooLateText(): string {
  return pick(
    "El receptor no comenzó a reproducir el archivo a tiempo.",
    "The receiver did not start playing the file in time.",
  );
}

export function localFileCastFailureText(error: unknown): string {
  // Tested before the code, so that the codec is named as the reason whatever `errorCode` the
  // failure has.
  if (error instanceof CastFailure && error.cause === "localTranscodeRequired") {
    return pick(
      "Este video usa un códec que el receptor no admite directamente. El remux sin copia solo funciona con H.264/H.265 y audio compatible.",
      "This video uses a codec that the receiver does not support directly. Copy-free remuxing only works with H.264/H.265 and compatible audio.",
    );
  }
  // The message goes to the user unchanged, so a timeout that ends up here has to be worded for
  // them.
  if (error instanceof CastFailure && error.errorCode === "timeout") return error.message;
  if (isConnectionFailure(error)) return connectionFailedText();
  return pick(
    "No se pudo enviar el archivo al receptor. Verifica que el teléfono y el receptor sigan en la misma red.",
    "The file could not be sent to the receiver. Make sure the phone and receiver remain on the same network.",
  );
}

export function openContentFailureText(error: unknown): string {
  // A blank message counts as none. " Busy " gives "The content could not be sent. Busy", while an
  // ordinary `Error` gets the general text and its message isn't shown.
  const reason = error instanceof CastFailure ? error.message.trim() : "";
  if (reason) return `${pick("No se pudo enviar el contenido.", "The content could not be sent.")} ${reason}`;
  return pick(
    "No se pudo preparar el contenido para el receptor.",
    "The content could not be prepared for the receiver.",
  );
}

export function sourceUnavailableText(): string {
  return pick("La fuente no está disponible.", "The source is unavailable.");
}

function isConnectionFailure(error: unknown): boolean {
  const code = codeOf(error);
  return code === "connectionLost" || code === "connectionFailed";
}

/**
 * Null for what isn't a `CastFailure`, which therefore equals none of the codes that the callers
 * compare.
 */
function codeOf(error: unknown): string | null {
  return error instanceof CastFailure ? error.errorCode : null;
}
