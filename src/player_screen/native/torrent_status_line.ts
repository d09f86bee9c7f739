/*
 * Words the line shown while a torrent gets ready, in Spanish or English. The state picks the
 * sentence, and the peers, the share downloaded and the speed are filled in where that state has
 * them.
 */
import type { TarvixTorrentProgress } from "../../shared/torrent_status.ts";
import { pick } from "../../ui_kit/index.ts";

/** What the torrent engine is doing, before there is a picture. */
export function torrentStatusLine(progress: TarvixTorrentProgress): string {
  const peers = peersText(progress);
  switch (progress.state) {
    case "resolvingMetadata":
      return pick(`Torrent: obteniendo los datos (${peers})…`, `Torrent: getting its details (${peers})…`);
    case "initializing":
      return pick(`Torrent: preparando el archivo (${peers})…`, `Torrent: preparing the file (${peers})…`);
    case "buffering":
    case "preparingEngineSwitch":
    case "engineSwitchReady": {
      // Held between 0 and 1 before rounding, so 1.3 reads as 100 % and 0.42 as 42 %.
      const percent = Math.round(Math.min(1, Math.max(0, progress.progress)) * 100);
      // Below one byte a second the speed is left out together with its separator.
      const speed = progress.downloadSpeedBytes < 1 ? "" : ` · ${transferRateText(progress.downloadSpeedBytes)}`;
      return `${pick("Torrent: descargando el inicio", "Torrent: downloading the beginning")} ${percent} %${speed} · ${peers}`;
    }
    case "ready":
      return pick("Torrent: listo, abriendo…", "Torrent: ready, opening…");
    // A state without a sentence of its own reads the same as before the first report.
    default:
      return torrentConnectingLine();
  }
}

export function torrentConnectingLine(): string {
  return pick("Torrent: conectando…", "Torrent: connecting…");
}

function transferRateText(bytesPerSecond: number): string {
  const kilobytes = bytesPerSecond / 1024;
  // The unit is chosen before rounding: 1,048,575 bytes are just under 1024 KB and read "1024
  // KB/s", while 1,572,864 read "1.5 MB/s".
  return kilobytes < 1024 ? `${Math.round(kilobytes)} KB/s` : `${(kilobytes / 1024).toFixed(1)} MB/s`;
}

function peersText({ connectedSeeders, connectedLeechers, knownPeers }: TarvixTorrentProgress): string {
  // Connected peers take precedence: once there is one, the number of known peers is no longer
  // mentioned.
  const connected = connectedSeeders + connectedLeechers;
  if (connected === 1) return pick("1 par conectado", "1 peer connected");
  if (connected > 0) return pick(`${connected} pares conectados`, `${connected} peers connected`);
  if (knownPeers > 0) return pick(`${knownPeers} pares encontrados`, `${knownPeers} peers found`);
  return pick("buscando pares", "looking for peers");
}
