/*
 * Translates a subtitle into a new file for the receiver and leaves the given one as it is. The
 * order is fixed: read the text, ask for the language, translate in a dialog, keep the result for
 * the title, write it to a file. The signal is checked after each of the first three waits, as the
 * user may have moved on meanwhile.
 */
import { translateInDialog } from "../../player_kit/subtitles/translation/translation_dialog.tsx";
import { translationLanguageNames } from "../../player_kit/subtitles/translation/translation_languages.ts";
import { findOrNull } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";
import { showCastSubtitleError } from "./add_subtitle.tsx";
import { chooseFromList } from "./list_dialog.tsx";
import {
  type CastSubtitleFile,
  castSubtitleFileName,
  loadCastSubtitleText,
  prepareCastSubtitleFile,
} from "./subtitle_files.ts";

/** Null: cancelled, or it failed and the user knows. `mediaKey` names the title that the translation is kept for. */
export async function translateCastSubtitle(
  file: CastSubtitleFile,
  mediaKey: string | null,
  signal: AbortSignal,
): Promise<CastSubtitleFile | null> {
  const text = await loadCastSubtitleText(file);
  if (signal.aborted) return null;
  // Loading answers null instead of throwing, so the message has to come from here.
  if (!text?.trim()) {
    showCastSubtitleError(pick("No se pudo leer el subtítulo original.", "The original subtitle could not be read."));
    return null;
  }
  const language = await chooseFromList({
    title: pick("Traducir a…", "Translate to…"),
    maxWidth: 368,
    rows: [...translationLanguageNames].map(([code, name]) => ({ value: code, label: name, detail: code })),
  });
  if (language === null || signal.aborted) return null;
  const { label } = file.track;
  const translated = await translateInDialog({ text, label, language });
  if (translated === null || signal.aborted) return null;
  // Without a title the translation is still used for this cast, only not kept.
  if (mediaKey !== null) await keep(mediaKey, text, language, translated, label);
  return prepareCastSubtitleFile(translated, castSubtitleFileName(label, language), language);
}

/**
 * The tuple is spread into the cache's method, so its order must stay that of the parameters
 * there. A failure is only logged, because the finished translation can be used all the same.
 */
async function keep(...translation: [mediaKey: string, text: string, language: string, result: string, label: string]) {
  try {
    await findOrNull("activeTranslationCache")?.keepTranslatedSubtitle(...translation);
  } catch (error) {
    log(`Subtitle translation could not be kept: ${errorText(error)}`);
  }
}
