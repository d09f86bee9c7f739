/*
 * Runs a cached subtitle translation behind a progress dialog and reduces every ending to the
 * translated text or null. A cancel passes through silently, while a thrown failure is logged and
 * told in a snack bar first.
 */
import { errorText, log } from "../../../shared/log.ts";
import { type DialogOptions, pick, showSnackBar } from "../../../ui_kit/index.ts";
import { workInDialog } from "../work_dialog.tsx";
import { translateSubtitleWithCache } from "./translate_subtitle.ts";

interface TranslationDialogOptions extends Pick<DialogOptions<string>, "colors"> {
  /** SRT or WebVTT. */
  readonly text: string;
  /** Of the subtitle. */
  readonly label: string;
  /** Code of the language to translate into. */
  readonly language: string;
}

/** Null: cancelled, or it failed and the viewer knows. */
export async function translateInDialog({ colors, ...request }: TranslationDialogOptions): Promise<string | null> {
  try {
    // Awaited here so that a rejection lands in the catch below; returning the bare promise would
    // skip it.
    return await workInDialog({
      title: pick("Traduciendo subtítulo", "Translating subtitle"),
      colors,
      // Cancelling is polled: each call of isCancelled reads the signal's state at that moment.
      work: (signal, onProgress) =>
        translateSubtitleWithCache({ ...request, isCancelled: () => signal.aborted, onProgress }),
    });
  } catch (error) {
    log(`Subtitle translation failed: ${errorText(error)}`);
    const text = pick(
      "La traducción falló. Comprueba la conexión a internet.",
      "Translation failed. Check the internet connection.",
    );
    showSnackBar({ text, durationMs: 4000 });
    return null;
  }
}
