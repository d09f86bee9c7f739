/*
 * Runs a subtitle translation behind a dialog that only its own button or the end of the work
 * closes. A signal carries the progress to the bar, and the dialog's result ends the wait: the
 * translation closes it with the text, a tap or a failure without one. A flag set after that tells
 * a translation that still runs to stop.
 */
import { signal } from "@preact/signals";
import { errorText, log } from "../../../shared/log.ts";
import { type DialogOptions, PillButton, ProgressLine, pick, showDialog, showSnackBar } from "../../../ui_kit/index.ts";
import { SubtitleTranslationCancelled, translateSubtitleWithCache } from "./translate_subtitle.ts";
import "./translation_dialog.css";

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
  const progress = signal(0);
  let isCancelled = false;
  const dialog = showDialog<string>({
    title: pick("Traduciendo subtítulo", "Translating subtitle"),
    maxWidth: 360,
    colors,
    dismissible: false,
    // Up to the first progress above 0 the bar gets null instead of a share. The text is clamped:
    // 0.426 shows 43%, 1.2 shows 100%.
    content: () => (
      <div class="translation-progress">
        <ProgressLine value={progress.value > 0 ? progress.value : null} />
        <span>{`${Math.round(Math.min(1, Math.max(0, progress.value)) * 100)}%`}</span>
      </div>
    ),
    actions: ({ close }) => <PillButton look="plain" label={pick("Cancelar", "Cancel")} onTap={() => close()} />,
  });
  // Not awaited, so that the button can end the wait below while the translation still runs.
  translateSubtitleWithCache({
    ...request,
    isCancelled: () => isCancelled,
    onProgress(fraction) {
      progress.value = fraction;
    },
  })
    .then((translated) => dialog.close(translated))
    .catch((error) => {
      // After a cancellation the dialog is already closed, and the viewer needs no message about
      // it.
      if (error instanceof SubtitleTranslationCancelled || isCancelled) return;
      log(`Subtitle translation failed: ${errorText(error)}`);
      const text = pick(
        "La traducción falló. Comprueba la conexión a internet.",
        "Translation failed. Check the internet connection.",
      );
      showSnackBar({ text, durationMs: 4000 });
      dialog.close();
    });
  const translated = await dialog.result;
  isCancelled = translated === null;
  return translated;
}
