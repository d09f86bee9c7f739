/*
 * Turns the errors and storage states of torrents into sentences in the viewer's language. Streams
 * and magnet links share one lookup of known causes, and each has its own fallback about the peers
 * for when that lookup gives null. Storage faults are worded from a status, which comes either
 * from the error itself or directly from a caller.
 */
import { SignalTimeoutError } from "../../core_bridge/index.ts";
import { errorText } from "../../shared/log.ts";
import type { TarvixTorrentDownloadStatus } from "../../shared/torrent_status.ts";
import { NoTorrentSpace } from "../../torrents/engine/no_torrent_space.ts";
import { knownTorrentFault } from "../../torrents/engine/torrent_fault_text.ts";
import { pick } from "../../ui_kit/index.ts";

/** What the viewer is told of a torrent that could not be streamed. */
export function torrentFailureText(error: unknown): string {
  return (
    knownFailureText(error) ??
    pick(
      "No se pudo preparar el torrent. Verifica la conexión con los pares e inténtalo nuevamente.",
      "The torrent could not be prepared. Check the connection to its peers and try again.",
    )
  );
}

/**
 * The lack of a playable video is checked before the shared causes, because the fallback would
 * wrongly blame the connection.
 */
export function magnetFailureText(error: unknown): string {
  // Errors are told apart by their message here, so rewording it where it is thrown would break
  // this match. Case doesn't matter.
  if (errorText(error).toLowerCase().includes("no streamable files")) {
    return pick(
      "No se encontró ningún video reproducible en este torrent.",
      "No playable video was found in this torrent.",
    );
  }
  return (
    knownFailureText(error) ??
    pick(
      "No se pudieron descargar los metadatos del enlace magnet a tiempo. Verifica la conexión con los pares o intenta con otro magnet.",
      "The details of the magnet link could not be downloaded in time. Check the connection to its peers or try another magnet.",
    )
  );
}

/** Null when it may be the peers. */
function knownFailureText(error: unknown): string | null {
  // This error carries the status with the figures, so its message isn't needed.
  if (error instanceof NoTorrentSpace) return storageFaultText(error.status);
  // A timeout gives null without a look at its text, which leads the callers to their advice about
  // peers.
  return error instanceof SignalTimeoutError ? null : knownTorrentFault(errorText(error));
}

/** For a status that is a storage fault. */
export function storageFaultText({ state, downloadedBytes, totalBytes }: TarvixTorrentDownloadStatus): string {
  // For these faults the two fields hold the available and the required space, not progress.
  // 1610612736 bytes read as "1.50".
  const [available, required] = [downloadedBytes, totalBytes].map((bytes) => (bytes / 2 ** 30).toFixed(2));
  switch (state) {
    case "cacheInsufficientSpace":
      return pick(
        `Espacio insuficiente para la caché torrent: ${available} GiB disponibles, ${required} GiB requeridos. Libera espacio o reduce Caché por torrent / Espacio libre mínimo.`,
        `Not enough space for the torrent cache: ${available} GiB available, ${required} GiB required. Free space or reduce Cache per torrent / Minimum free space.`,
      );
    case "insufficientSpace":
      return pick(
        `Descarga completa detenida por falta de espacio: ${available} GiB disponibles, ${required} GiB requeridos.`,
        `Complete download stopped because storage is low: ${available} GiB available, ${required} GiB required.`,
      );
    // Any other state ends up here too, so callers must pass nothing but storage faults.
    default:
      return pick(
        "No se pudo guardar la descarga completa. Vuelve a elegir la carpeta para conceder acceso a Android; la reproducción puede continuar.",
        "The complete download could not be saved. Select the folder again to grant Android access; playback can continue.",
      );
  }
}
