/*
 * Checks which text a user reads for a raw error message, in Spanish and English, both for a fresh
 * failure and for the message a failed task kept. Each case sets a platform that has only a
 * locale, since the texts depend on it.
 */
import { afterEach, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { failedTaskText, torrentFaultText } from "./torrent_fault_text.ts";

// The platform is shared by the whole module, so it is reset to keep one case's locale out of the
// next.
afterEach(() => setPlatform(null));

test.each([
  ["es", "En esa dirección no hay ningún torrent."],
  ["en", "The remote source did not return a valid bencoded torrent file."],
])("a web page in place of a torrent is told in the user's language: %s", (locale, text) => {
  setPlatform({ device: { locale } } as Platform);
  expect(torrentFaultText("The remote source did not return a valid bencoded torrent file.")).toBe(text);
});

// The missing folder's path contains a colon and a space itself, which proves that only the first
// such pair is cut at.
test.each([
  [
    "a folder that is refused",
    "failed: SAF permission required: gone",
    "No se pudo guardar en la carpeta elegida. Elige otra o vuelve a dar acceso.",
  ],
  [
    "a folder that can't be written to",
    "failed: EROFS: read-only file system, open '/films/a'",
    "No se pudo guardar en la carpeta elegida. Elige otra o vuelve a dar acceso.",
  ],
  [
    "a folder that is missing",
    "The download folder is missing. Connect its drive, or make it anew: /media/C: films",
    "Falta la carpeta de descargas. Conecta su unidad o créala de nuevo: /media/C: films",
  ],
  ["a full disk", "ENOSPC: no space left on device, write", "No hay espacio suficiente en el dispositivo."],
  ["words that nobody knows", "EPIPE: broken pipe", "La descarga falló. Inténtalo de nuevo."],
])("a failed task tells %s in Spanish", (_, message, text) => {
  setPlatform({ device: { locale: "es" } } as Platform);
  expect(failedTaskText(message)).toBe(text);
});
