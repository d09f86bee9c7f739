/*
 * Puts the state of a torrent into words for the viewer, in Spanish or English. Before the film
 * begins, `preparationText` gives a title, a detail and a progress for each engine state; the
 * other functions build one-line facts about peers, size and the copy on the device. They share
 * one size formatter with two sets of decimals, and one separator. Nothing is stored, so each call
 * depends on its arguments and the current language.
 */
import { bufferedBytes, type TarvixTorrentPeerStats, type TarvixTorrentProgress } from "../../shared/torrent_status.ts";
import { pick } from "../../ui_kit/index.ts";

/**
 * In step with the `decimals` lists, which may be shorter but not longer.
 */
const units = ["B", "KiB", "MiB", "GiB"];
const separator = "  •  ";

/**
 * Ends at MiB, as its list has three entries: a GiB reads "1024.0 MiB".
 */
export const formatBufferSize = (bytes: number) => sizeText(bytes, [0, 0, 1]);
export const formatTorrentSize = (bytes: number) => sizeText(bytes, [0, 1, 1, 2]);

/** `decimals`: of each unit, the smallest first; there is none beyond them. */
function sizeText(bytes: number, decimals: readonly number[]): string {
  let unit = 0;
  // Climbs while the next unit is reached and the list has an entry for it. 1536 passes 1024 but
  // not 1024 squared, so it is divided once and gives "1.5 KiB" with one decimal.
  while (unit < decimals.length - 1 && bytes >= 1024 ** (unit + 1)) unit++;
  return `${(bytes / 1024 ** unit).toFixed(decimals[unit])} ${units[unit]}`;
}

type Peers = Pick<TarvixTorrentPeerStats, "connectedSeeders" | "connectedLeechers">;

export function torrentPeersLine({ connectedSeeders, connectedLeechers, knownPeers }: TarvixTorrentProgress): string {
  const connected = connectedSeeders + connectedLeechers;
  // With nobody connected but some known, the counts are shown, zeros included.
  if (connected === 0 && knownPeers === 0) return pick("Buscando pares…", "Finding peers…");
  const counts = [`${connectedSeeders} seeders`, `${connectedLeechers} leechers`];
  // Left out when it would add nothing to the two counts before it.
  if (connected < knownPeers) counts.push(`${knownPeers} ${pick("encontrados", "found")}`);
  return `${pick("Conectados", "Connected")}: ${counts.join(separator)}`;
}

/** `size`: in bytes, 0 when it isn't known. */
export function torrentPeersText({ connectedSeeders, connectedLeechers }: Peers, size: number): string {
  const facts = [`${connectedSeeders} seeders`, `${connectedLeechers} leechers`];
  if (size > 0) facts.push(`${pick("Tamaño", "Size")} ${formatTorrentSize(size)}`);
  return facts.join(separator);
}

/**
 * `state` is any string, so one that has no text here is accepted and shows nothing.
 */
export interface ShownDownload {
  readonly state: string;
  readonly downloadedBytes: number;
  readonly totalBytes: number;
}

/** Of a copy of the film to the device; empty when there is nothing to tell. */
export function torrentDownloadText({ state, downloadedBytes, totalBytes }: ShownDownload): string {
  switch (state) {
    case "complete":
      // Starts with the separator because the text is meant to follow another on the same line.
      return separator + pick("Descarga completa", "Download complete");
    case "downloading": {
      // A total of 0 counts as 0%, not as a division by zero, and more bytes than the total still
      // read 100%. 1536 of 3072 gives 50%.
      const share = totalBytes < 1 ? 0 : Math.min(1, downloadedBytes / totalBytes);
      const sizes = totalBytes > 0 ? ` · ${formatTorrentSize(downloadedBytes)} / ${formatTorrentSize(totalBytes)}` : "";
      return `${separator}${pick("Descarga", "Download")} ${Math.round(share * 100)}%${sizes}`;
    }
    case "insufficientSpace":
      return separator + pick("Sin espacio", "No space");
    default:
      return "";
  }
}

export interface PreparationText {
  readonly title: string;
  readonly detail: string;
  /** 0 to 1; null when it isn't known. */
  readonly progress: number | null;
}

/** What the torrent engine is doing before the film begins. */
export function preparationText(torrent: TarvixTorrentProgress): PreparationText {
  const { state, progress, fileName } = torrent;
  // Rounded, so 0.996 already reads 100% although the state is still the same.
  const percent = `${Math.round(progress * 100)}%`;
  switch (state) {
    case "resolvingMetadata":
      return {
        title: pick("Buscando información del torrent", "Finding torrent information"),
        detail: pick("Conectando con pares y descargando metadatos…", "Connecting to peers and downloading metadata…"),
        progress: null,
      };
    // An empty `fileName` means the detail says that the video is being selected.
    case "initializing":
      return {
        title: pick("Preparando el archivo", "Preparing file"),
        detail: fileName || pick("Seleccionando el video para reproducir…", "Selecting the video to play…"),
        progress: null,
      };
    case "buffering":
      return {
        title: `${pick("Creando búfer inicial", "Building initial buffer")} · ${percent}`,
        detail: bytesPart(torrent, pick("calculando velocidad…", "measuring speed…")),
        progress,
      };
    case "preparingEngineSwitch":
      return {
        title: `${pick("Preparando reproductor", "Preparing player")} · ${percent}`,
        detail: bytesPart(torrent, pick("verificando caché…", "checking cache…")),
        progress,
      };
    // From here on the bar is full, whatever `progress` the torrent reports.
    case "engineSwitchReady":
      return {
        title: pick("Reserva lista", "Shared buffer ready"),
        detail: pick("Abriendo el nuevo reproductor…", "Opening the new player…"),
        progress: 1,
      };
    case "ready":
      return {
        title: pick("Búfer listo", "Buffer ready"),
        detail: pick("Abriendo el video…", "Opening the video…"),
        progress: 1,
      };
    // Also catches states that aren't listed above, with a progress of null as nothing is known
    // about them.
    default:
      return {
        title: pick("Preparando torrent", "Preparing torrent"),
        detail: pick("Espera un momento…", "Please wait…"),
        progress: null,
      };
  }
}

function bytesPart(torrent: TarvixTorrentProgress, noSpeed: string): string {
  const { initialBufferBytes, downloadSpeedBytes } = torrent;
  // Below one byte per second the caller's words stand in; 0.4 would otherwise read "0 B/s".
  const speed = downloadSpeedBytes >= 1 ? `${formatBufferSize(downloadSpeedBytes)}/s` : noSpeed;
  return `${formatBufferSize(bufferedBytes(torrent))} / ${formatBufferSize(initialBufferBytes)}${separator}${speed}`;
}
