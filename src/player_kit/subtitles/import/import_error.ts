/*
 * Turns the failures of reading or downloading a subtitle into errors that can be shown as they
 * are. File faults and refused downloads are recognised by their class, an oversized download by
 * its platform code, and whatever else comes in is handed back unchanged.
 */
import { PlatformError } from "../../../platform/index.ts";
import { SubtitleFileError, type SubtitleFileFault } from "../../../shared/subtitles/files/subtitle_file_error.ts";
import { ExplainedError, pick } from "../../../ui_kit/index.ts";
import { SubtitleRefusedError } from "../download_subtitle.ts";

/**
 * The Record type makes a fault without a Spanish sentence a compile error. The English sentence
 * is the message of the SubtitleFileError itself, so the two have to be kept in step.
 */
const spanish: Readonly<Record<SubtitleFileFault, string>> = {
  empty: "El archivo elegido está vacío.",
  fileTooLarge: "El archivo elegido supera los 32 MB.",
  downloadTooLarge: "El archivo descargado supera los 32 MB.",
  subtitleTooLarge: "El subtítulo supera los 10 MB.",
  unsupported: "Ese tipo de archivo de subtítulos no es compatible.",
  tooManyFiles: "El ZIP contiene demasiados archivos.",
  invalidEntry: "El ZIP contiene una entrada no válida.",
  expandsTooFar: "El ZIP ocupa demasiado al descomprimirse.",
  unreadableZip: "El ZIP no se puede leer.",
  nothingInZip: "El ZIP no contiene subtítulos compatibles.",
};

/** The same failure, told in the viewer's language. */
export function importError(error: unknown): unknown {
  if (error instanceof SubtitleFileError) return new ExplainedError(pick(spanish[error.fault], error.message));
  if (error instanceof SubtitleRefusedError) {
    const status = `(HTTP ${error.status}).`;
    return new ExplainedError(pick(`La descarga del subtítulo falló ${status}`, `Subtitle download failed ${status}`));
  }
  const isTooLarge = error instanceof PlatformError && error.code === "too_large";
  // Calls itself only once, as the new error is taken by the first branch.
  return isTooLarge ? importError(new SubtitleFileError("downloadTooLarge")) : error;
}
