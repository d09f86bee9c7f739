/*
 * Puts the subtitles for the sheet into one list and holds the checks made on its entries. The
 * three kinds share one shape and are told apart by `hlsTrackId` and `keptTranslation`. Their
 * texts stay null here and are read only when needed, as when looking for a duplicate.
 */
import type { CastSubtitleTrack } from "../../cast/models/cast_media_request.ts";
import type { CastGatewayTrack } from "../../cast/models/cast_services.ts";
import { findOrNull } from "../../services/registry.ts";
import { fileAddress } from "../../shared/file_address.ts";
import { errorText, log } from "../../shared/log.ts";
import { subtitleMimeTypeFor } from "../../shared/subtitles/files/subtitle_file_names.ts";
import { type CastSubtitleFile, castSubtitleFileName, loadCastSubtitleText } from "../subtitles/subtitle_files.ts";

/** The film's own files, then translations kept for the title, then the subtitles inside the film. */
export async function subtitleEntries(
  subtitles: readonly CastSubtitleTrack[],
  hlsTracks: readonly CastGatewayTrack[],
  mediaKey: string | null,
): Promise<readonly CastSubtitleFile[]> {
  const plain = { text: null, hlsTrackId: null, keptTranslation: false };
  // A track inside the film has no file of its own, so its url merely carries the id, encoded:
  // "a/b" becomes "a%2Fb".
  return [
    ...subtitles.map((track) => ({ ...plain, track })),
    ...(mediaKey === null ? [] : await keptTranslations(mediaKey)),
    ...hlsTracks.map(({ id, label, language, isDefault }) => ({
      ...plain,
      hlsTrackId: id,
      track: { url: `lumora-hls-subtitle:${encodeURIComponent(id)}`, label, language, isDefault, mimeType: "text/vtt" },
    })),
  ];
}

async function keptTranslations(mediaKey: string): Promise<readonly CastSubtitleFile[]> {
  try {
    // No cache in the registry counts as nothing kept.
    const kept = (await findOrNull("activeTranslationCache")?.listTranslatedSubtitles(mediaKey)) ?? [];
    // The label is made by the same function that names a new translation; `indexOfTranslation`
    // needs the two to be equal.
    return kept.map(({ label, language, filePath }) => ({
      track: {
        url: fileAddress(filePath),
        label: castSubtitleFileName(label, language),
        language,
        mimeType: subtitleMimeTypeFor(filePath),
        isDefault: false,
      },
      text: null,
      hlsTrackId: null,
      keptTranslation: true,
    }));
  } catch (error) {
    // The sheet can do without these, so a failure costs only the kept translations and not the
    // whole list.
    log(`Kept subtitle translations could not be read: ${errorText(error)}`);
    return [];
  }
}

/** Where the same translation is already; -1 when it is new. */
export async function indexOfTranslation(
  entries: readonly CastSubtitleFile[],
  added: CastSubtitleFile,
): Promise<number> {
  for (const [index, entry] of entries.entries()) {
    const { label, language } = entry.track;
    const isNamedAlike = label === added.track.label && language === added.track.language;
    // The text comes last because it may have to be read from a file or downloaded. An equal name
    // with a different text counts as new.
    if (entry.hlsTrackId === null && isNamedAlike && (await loadCastSubtitleText(entry)) === added.text) return index;
  }
  return -1;
}

/** Only of these the text keeps its form. */
export function canTranslate({ track }: CastSubtitleFile): boolean {
  // Either name is enough: an address whose path ends in "/download" still passes if the label is
  // "Film.srt". Taking the path leaves a query out, and URL.parse answers null for a malformed
  // address where the constructor would throw.
  return [URL.parse(track.url)?.pathname ?? "", track.label].some((name) => /\.(srt|vtt)$/i.test(name));
}
