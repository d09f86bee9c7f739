/*
 * Supplies the longer Spanish and English sentences of the AirPlay diagnostics dialog. They are
 * functions so that the language is picked when the view asks for a text, not once when the module
 * loads.
 */
import { pick } from "../../ui_kit/index.ts";

/**
 * Knows no third case: the dialog passes true only for a confirmed answer, so an unknown result
 * reads as no answer.
 */
export function reachableText(isReachable: boolean): string {
  if (isReachable) {
    return pick(
      "El puerto AirPlay respondió durante el descubrimiento.",
      "The AirPlay port answered during the discovery.",
    );
  }
  return pick(
    "El puerto AirPlay no respondió durante el descubrimiento.",
    "The AirPlay port did not answer during the discovery.",
  );
}

export function mirroringText(): string {
  return pick(
    "Este receptor necesita AirPlay 2: HAP, RTSP cifrado y negociación multimedia; FairPlay solo si el receptor lo exige. Si los canales quedan listos, la prueba muestra una secuencia de cinco segundos decodificada por Media3 y recodificada a H.264 por el teléfono.",
    "This receiver needs AirPlay 2: HAP, encrypted RTSP and media negotiation; FairPlay only if the receiver demands it. If the channels become ready, the test shows a sequence of five seconds, decoded by Media3 and encoded again as H.264 by the phone.",
  );
}

/**
 * Stands below the progress line for as long as the run is awaited.
 */
export function probeRunningText(): string {
  return pick(
    "Probando /info, HAP/SRP, RTSP cifrado y el productor Media3/MediaCodec…",
    "Testing /info, HAP/SRP, encrypted RTSP and the Media3/MediaCodec producer…",
  );
}

/**
 * The fallback for errors other than a CastFailure, which brings a message of its own.
 */
export function probeFailedText(): string {
  return pick("No se pudo completar el diagnóstico.", "The diagnosis could not be completed.");
}

export function notReadyText(): string {
  return pick(
    "El envío permanece deshabilitado hasta completar y validar las etapas criptográficas pendientes.",
    "Sending stays disabled until the pending cryptographic stages are completed and validated.",
  );
}

/**
 * Shown while there is no report and no run, so it also stays below the error when a first run
 * fails. It tells the viewer what the test sends and what it leaves out, so it has to change
 * together with the test itself.
 */
export function aboutProbeText(): string {
  return pick(
    "La prueba es acotada: abre conexiones temporales y envía solo la negociación HAP transitoria y una consulta RTSP cifrada. Si todo lo anterior funciona, Media3 decodifica un MP4 y el teléfono lo recodifica a H.264 durante cinco segundos; no empareja permanentemente ni envía audio o una fuente elegida.",
    "The test is limited: it opens temporary connections and sends only the transient HAP negotiation and one encrypted RTSP query. If all of that works, Media3 decodes an MP4 and the phone encodes it again as H.264 for five seconds; it does not pair permanently, and sends no sound and no chosen source.",
  );
}
