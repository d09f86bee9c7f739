/*
 * Takes a translate command from the full-screen player, has the subtitle text translated and adds
 * the result to the player as a further subtitle. The class lets one translation run at a time and
 * passes the work to a function that checks the input, waits for the translation and tells the
 * viewer how it went. Two questions are kept apart on the way: whether the work should stop, and
 * whether its result may still be shown.
 */
import {
  hasCueLines,
  SubtitleTranslationCancelled,
  translateSubtitleWithCache,
} from "../../player_kit/subtitles/translation/translate_subtitle.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";
import { translatedLabel } from "../title/kept_translations.ts";
import { addNativeSubtitle, showNativeMessage } from "./native_player_client.ts";
import type { NativePlayerEvent } from "./native_player_event.ts";

type TranslateCommand = Pick<Extract<NativePlayerEvent, { type: "command" }>, "content" | "language" | "label">;

/**
 * A message that can't be shown is dropped, so it neither ends a translation nor leaves a
 * rejection unhandled.
 */
const tell = (text: string) => void showNativeMessage(text).catch(() => {});

/** Translates the subtitles that the full-screen player shows, one after the other. */
export class NativeSubtitleTranslation {
  /**
   * Kept per instance: a request that comes while this is true is answered with a message and not
   * queued.
   */
  #isRunning = false;

  /** `isStale`: the player has another medium by now; the translation is only kept. `signal`: nobody wants it. */
  async translateFromNative(command: TranslateCommand, isStale: () => boolean, signal: AbortSignal): Promise<void> {
    if (this.#isRunning) {
      tell(pick("Ya se está traduciendo un subtítulo", "A subtitle is being translated already"));
      return;
    }
    this.#isRunning = true;
    try {
      // An abort counts as stale too, so a closed player gets no subtitle and no failure message.
      await translateSubtitleForNative(command, () => signal.aborted || isStale(), signal);
    } finally {
      this.#isRunning = false;
    }
  }
}

async function translateSubtitleForNative(
  { content, language, label }: TranslateCommand,
  isStale: () => boolean,
  signal: AbortSignal,
): Promise<void> {
  if (!content || !language || !hasCueLines(content)) {
    tell(pick("No se pudo leer el subtítulo", "The subtitle could not be read"));
    return;
  }
  const name = label ?? language;
  tell(pick("Traduciendo el subtítulo…", "Translating the subtitle…"));
  try {
    // Only the abort cancels. After a change of medium the work runs to its end, and the check
    // behind it keeps the result from the wrong film.
    const isCancelled = () => signal.aborted;
    const translated = await translateSubtitleWithCache({ text: content, label: name, language, isCancelled });
    if (isStale()) return;
    await addNativeSubtitle({ label: translatedLabel(name), language, content: translated });
    tell(pick("Subtítulo traducido", "Subtitle translated"));
  } catch (error) {
    // A cancelled translation is an expected end, so it is neither logged nor told.
    if (error instanceof SubtitleTranslationCancelled) return;
    log(`Subtitle translation failed: ${errorText(error)}`);
    if (!isStale()) tell(pick("No se pudo traducir el subtítulo", "The subtitle could not be translated"));
  }
}
