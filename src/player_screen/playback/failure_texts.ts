/*
 * Holds what the viewer reads when playback is checked, fails or is tried again, in Spanish and
 * English. `failureText` sorts the player's error codes into a few plain sentences, while
 * `playbackTexts` serves the steps of the search. Its entries are functions, so `pick` chooses the
 * language when a text is needed and not once at load.
 */
import { pick } from "../../ui_kit/index.ts";

/** `code`: the player's own, which is for the log alone. */
export function failureText(code: string | null, isProtected: boolean): string {
  const isDrmCode = code?.startsWith("ERROR_CODE_DRM");
  // Decoder trouble is blamed on protection just for protected sources; otherwise it ends in the
  // general text below.
  const mayBeDrm = code?.startsWith("ERROR_CODE_DECOD") || code === "ERROR_CODE_FAILED_RUNTIME_CHECK";
  if (isDrmCode || (isProtected && mayBeDrm)) {
    return pick(
      "Este video está protegido (DRM) y este dispositivo no puede reproducirlo.",
      "This video is protected (DRM) and this device cannot play it.",
    );
  }
  // A prefix covers the whole family, so `ERROR_CODE_IO_UNSPECIFIED` lands here too. A null code
  // matches nothing and gets the last text.
  if (code?.startsWith("ERROR_CODE_IO")) return pick("No se pudo leer la fuente.", "The source could not be read.");
  return pick(
    "La fuente respondió, pero no entregó un video reproducible.",
    "The source responded, but did not provide a playable video.",
  );
}

export const playbackTexts = {
  checking: (name: string) => pick(`Comprobando ${name}…`, `Checking ${name}…`),
  opening: (name: string) => pick(`Abriendo ${name}…`, `Opening ${name}…`),
  // Stands in when the probe gives no reason of its own.
  rejected: () => pick("La fuente no superó la comprobación previa.", "The source did not pass the preliminary check."),
  tooSlow: () =>
    pick("La fuente tardó demasiado en iniciar la reproducción.", "The source took too long to start playing."),
  notOpened: () => pick("El reproductor no pudo abrir esta fuente.", "The player could not open this source."),
  retryingSource: () =>
    pick(
      "Se cortó la reproducción; reintentando con la misma fuente...",
      "Playback was cut; retrying the same source...",
    ),
  nextSource: () =>
    pick("La fuente falló; buscando la siguiente...", "The source failed; searching for the next one..."),
  // May follow a torrent's reason after a space, so it has to read as complete sentences.
  unplayable: () =>
    pick(
      "No fue posible cargar el video. Intenta con otra opción.",
      "The video could not be loaded. Try another option.",
    ),
  // Shown when no failure has left a reason.
  exhausted: () => pick("Se probaron todas las fuentes disponibles.", "Every source that is available was tried."),
  nothingFound: () => pick("No se encontraron fuentes disponibles.", "No available sources were found."),
  playerStuck: () =>
    pick(
      "El reproductor anterior no pudo liberar recursos de video. Vuelve a intentar para proteger la memoria del dispositivo.",
      "The previous player could not free its video resources. Try again, to spare the device's memory.",
    ),
  checkingAgain: () => pick("Volviendo a comprobar las fuentes…", "Checking the sources again…"),
} as const;
