import { pick } from "../../ui_kit/index.ts";

const noSpace = () => pick("No hay espacio suficiente en el dispositivo.", "There isn't enough space on the device.");
const damaged = () => pick("El archivo torrent está dañado.", "The torrent file is damaged.");

/** Those whose English is the message itself. */
const inSpanish = (spanish: string) => (message: string) => pick(spanish, message);
const tooLarge = inSpanish("El archivo torrent es demasiado grande.");
const noTorrent = inSpanish("En esa dirección no hay ningún torrent.");

/** What the native engine and the look at a web address report, in the user's words. */
const faults: Readonly<Record<string, (message: string) => string>> = {
  insufficientSpace: noSpace,
  cacheInsufficientSpace: noSpace,
  "The torrent file is damaged.": damaged,
  "The torrent is damaged.": damaged,
  "The torrent file is too large.": tooLarge,
  "Remote torrent metadata is unexpectedly large.": tooLarge,
  "The remote source did not return a valid bencoded torrent file.": noTorrent,
  "Torrent metadata request returned HTTP 404": noTorrent,
  "Torrents of version 2 alone are not supported.": inSpanish(
    "Los torrents que solo son de la versión 2 no se admiten.",
  ),
  "The torrent has too many files.": inSpanish("El torrent tiene demasiados archivos."),
  "This magnet link names no torrent.": () =>
    pick("Este enlace magnet no lleva a ningún torrent.", "This magnet link leads to no torrent."),
  "The file or its folder was removed.": () =>
    pick("El archivo o su carpeta ya no está.", "The file or its folder is gone."),
  "Timed out while resolving torrent metadata.": () =>
    pick("Nadie comparte este torrent ahora mismo.", "Nobody is sharing this torrent right now."),
  "The torrent engine ended.": () =>
    pick("El motor de torrents se detuvo. Inténtalo de nuevo.", "The torrent engine stopped. Try again."),
};

/** For the message of a failed lookup or download; an unknown one stays as it is. */
export function torrentFaultText(message: string): string {
  return knownTorrentFault(message) ?? reasonIn(message);
}

/** Null for a message that has no text of its own. */
export function knownTorrentFault(message: string): string | null {
  const reason = reasonIn(message);
  return faults[reason]?.(reason) ?? null;
}

function reasonIn(message: string): string {
  return message.replace(/^failed: /, "");
}
