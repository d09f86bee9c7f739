import { errorText } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";

/** What the viewer is told of a torrent that could not be streamed. */
export function magnetFailureText(error: unknown): string {
  return errorText(error).toLowerCase().includes("no streamable files")
    ? pick("No se encontró ningún video reproducible en este torrent.", "No playable video was found in this torrent.")
    : pick(
        "No se pudieron descargar los metadatos del enlace magnet a tiempo. Verifica la conexión con los pares o intenta con otro magnet.",
        "The details of the magnet link could not be downloaded in time. Check the connection to its peers or try another magnet.",
      );
}
