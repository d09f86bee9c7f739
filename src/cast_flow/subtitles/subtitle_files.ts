import type { CastSubtitleTrack } from "../../cast/models/cast_media_request.ts";
import { platform } from "../../platform/index.ts";
import { downloadSubtitleFile, readSubtitleFileBytes } from "../../player_kit/subtitles/import/import_subtitles.ts";
import { readSubtitleFile } from "../../player_kit/subtitles/read_subtitle_file.ts";
import { translationLanguageNames } from "../../player_kit/subtitles/translation/translation_languages.ts";
import { fileAddress } from "../../shared/file_address.ts";
import {
  isSubtitleFileName,
  subtitleFileExtension,
  subtitleMimeTypeFor,
} from "../../shared/subtitles/files/subtitle_file_names.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import { webAddress } from "../../shared/web_address.ts";

/** A subtitle that can be chosen for the receiver. */
export interface CastSubtitleFile {
  readonly track: CastSubtitleTrack;
  /** Null: to be read from where the track lies. */
  readonly text: string | null;
  /** Of a subtitle inside the film; null for every other. */
  readonly hlsTrackId: string | null;
  /** A translation that was made for this title before. */
  readonly keptTranslation: boolean;
}

/** No film is cast for longer. */
const keptMs = 24 * 60 * 60_000;

let lastStamp = 0;

/** Lays a text where the gateway can serve it from, and answers its address. */
export async function writeCastSubtitle(prefix: "subtitle" | "open", extension: string, text: string): Promise<string> {
  const { directories, files } = platform();
  const folder = `${directories.temporary}/lumora_cast_subtitles`;
  await files.createFolder(folder);
  void removeOldFiles(folder).catch(() => {});
  // In microseconds; clocks are coarser, and no file may take another one's place
  lastStamp = Math.max(lastStamp + 1, Date.now() * 1000);
  const path = `${folder}/${prefix}-${lastStamp}.${extension}`;
  await files.write(path, text);
  return fileAddress(path);
}

async function removeOldFiles(folder: string): Promise<void> {
  const { files } = platform();
  const oldest = Date.now() - keptMs;
  for (const { kind, name, modifiedMs } of await files.list(folder)) {
    if (kind === "file" && modifiedMs < oldest) await files.remove(`${folder}/${name}`);
  }
}

export async function prepareCastSubtitleFile(
  text: string,
  name: string,
  language: string | null = null,
): Promise<CastSubtitleFile> {
  const extension = isSubtitleFileName(name) ? subtitleFileExtension(name) : "srt";
  const url = await writeCastSubtitle("subtitle", extension, text);
  return {
    track: {
      url,
      label: name,
      language: language?.trim() || "und",
      mimeType: subtitleMimeTypeFor(url),
      isDefault: false,
    },
    text,
    hlsTrackId: null,
    keptTranslation: false,
  };
}

/** Null when it can't be read. */
export async function loadCastSubtitleText({ track, text }: CastSubtitleFile): Promise<string | null> {
  if (text?.trim()) return text;
  const language = languageOfTrack(track.language, track.label);
  try {
    if (/^file:/i.test(track.url)) return await readSubtitleFile(track.url, { language });
    if (!webAddress(track.url)) return null;
    const { bytes, name } = await downloadSubtitleFile(track.url);
    const entries = await readSubtitleFileBytes(bytes, name, language);
    return entries.length === 1 ? entries[0]!.text : null;
  } catch {
    return null;
  }
}

/** Of a translation. */
export function castSubtitleFileName(label: string, language: string): string {
  return `${label} · ${translationLanguageNames.get(language) ?? language}.srt`;
}
