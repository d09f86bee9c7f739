/*
 * Turns raw error messages into sentences in the user's language by comparing their beginnings
 * with two tables. Fresh errors are looked up in the general table and otherwise left to the
 * shared reason text. Messages kept by a failed task also go through the folder table, then fall
 * back to a general sentence. Table values are functions, so the language is chosen at lookup and
 * not when the module loads.
 */
import { errorText } from "../../shared/log.ts";
import { pick, reasonText, refusalText } from "../../ui_kit/index.ts";
import { missingFolderText } from "./download_place.ts";

const noSpace = () => refusalText("no_space");
const damaged = () => pick("El archivo torrent está dañado.", "The torrent file is damaged.");

/** Those whose English is the message itself. */
const inSpanish = (spanish: string) => (message: string) => pick(spanish, message);
/**
 * In English the whole message is shown, including anything after the matched beginning, so this
 * suits only messages fit for users.
 */
const tooLarge = inSpanish("El archivo torrent es demasiado grande.");
const noTorrent = inSpanish("En esa dirección no hay ningún torrent.");

const folderRefused = () =>
  pick(
    "No se pudo guardar en la carpeta elegida. Elige otra o vuelve a dar acceso.",
    "Nothing could be saved in the chosen folder. Choose another or grant access again.",
  );

/** A task keeps the words of the language in which it failed. */
const folderMissing = (message: string) => missingFolderText(message.slice(message.indexOf(": ") + 2));

/** What writing into the download folder reports when that is full, closed to writers or gone. */
const folderFaults: Readonly<Record<string, (message: string) => string>> = {
  "Falta la carpeta de descargas.": folderMissing,
  "The download folder is missing.": folderMissing,
  ENOSPC: noSpace,
  EDQUOT: noSpace,
  EACCES: folderRefused,
  EPERM: folderRefused,
  EROFS: folderRefused,
  ENOENT: folderRefused,
  ENOTDIR: folderRefused,
  "Select a torrent download folder": folderRefused,
};

/** What the native engine and the look at a web address report, by its beginning, in the user's words. */
const faults: Readonly<Record<string, (message: string) => string>> = {
  insufficientSpace: noSpace,
  cacheInsufficientSpace: noSpace,
  "The torrent file is damaged.": damaged,
  "The torrent is damaged.": damaged,
  "Truncated bencode": damaged,
  "Unknown bencode": damaged,
  "Invalid bencode": damaged,
  "Bencode values": damaged,
  "A magnet link or .torrent file is required.": inSpanish("Hace falta un enlace magnet o un archivo .torrent."),
  "The torrent file is too large.": tooLarge,
  "Remote torrent metadata is unexpectedly large.": tooLarge,
  "The remote source did not return a valid bencoded torrent file.": noTorrent,
  "Torrent metadata request returned HTTP 404": noTorrent,
  "Torrent metadata request returned HTTP": () =>
    pick("El servidor no entregó el torrent.", "The server didn't deliver the torrent."),
  "Timed out downloading torrent metadata": () => refusalText("timeout"),
  "SAF permission required": folderRefused,
  "unable to finalize SAF download": folderRefused,
  "There is not enough space for the torrent cache.": noSpace,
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

/** For what just failed. */
export function torrentFaultText(error: unknown): string {
  // The fallback gets the error itself rather than its text, so nothing it carries is lost.
  return knownTorrentFault(errorText(error)) ?? reasonText(error);
}

/** For the message that a failed task keeps. */
export function failedTaskText(message: string): string {
  // The folder table is consulted only here: a code such as ENOENT is blamed on the download
  // folder when a task failed, but not for an arbitrary fresh error.
  return (
    knownTorrentFault(message) ??
    textFor(message, folderFaults) ??
    pick("La descarga falló. Inténtalo de nuevo.", "The download failed. Try again.")
  );
}

/** Null for a message that has no text of its own. */
export function knownTorrentFault(message: string): string | null {
  return textFor(message, faults);
}

function textFor(message: string, texts: Readonly<Record<string, (message: string) => string>>): string | null {
  // Tasks may keep their message behind this prefix, which would defeat the comparison of
  // beginnings; it is removed once, at the start only.
  const reason = message.replace(/^failed: /, "");
  // The first match in table order wins, so a longer beginning must stand before a shorter one
  // that it contains. "Torrent metadata request returned HTTP 404" meets its own entry first,
  // while HTTP 500 goes on to the general one.
  const known = Object.entries(texts).find(([beginning]) => reason.startsWith(beginning));
  // The function receives the message without its prefix, so English texts that repeat it don't
  // start with "failed: ".
  return known?.[1](reason) ?? null;
}
