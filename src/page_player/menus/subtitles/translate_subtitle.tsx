/*
 * Turns one subtitle source of the player into a translated one that is stored and offered beside
 * it. The text is loaded whole first, then the viewer picks a language, and only then does the
 * translation run in its own dialog. The result is rewritten as SRT, saved to a file and handed to
 * the controller as a new in-memory source. Since the viewer can leave or change the film during
 * these waits, the state is checked again after them before anything more is shown.
 */
import { dialogColors } from "../../../player_kit/controls/dark_colors.tsx";
import { Choices } from "../../../player_kit/controls/panels/choices.tsx";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { writeSyncedSrt } from "../../../player_kit/subtitles/synced_srt.ts";
import { hasCueLines } from "../../../player_kit/subtitles/translation/translate_subtitle.ts";
import { translateInDialog } from "../../../player_kit/subtitles/translation/translation_dialog.tsx";
import { translationLanguageNames } from "../../../player_kit/subtitles/translation/translation_languages.ts";
import { parseSubtitles } from "../../../shared/subtitles/parse_subtitles.ts";
import { inStep } from "../../../shared/subtitles/subtitle_sync.ts";
import { CancelButton, pick, showSnackBar } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { showPlayerDialog } from "./player_dialog.tsx";
import { saveTranslatedSubtitleFile } from "./save_translated_subtitle.ts";
import { wholeSubtitleText } from "./whole_subtitle_text.ts";

const tell = (text: string) => void showSnackBar({ text, durationMs: 3000 });

/** Asks for a language, and shows the subtitle in it. */
export function translateSubtitleSource(controller: TarvixController, source: TarvixSubtitlesSource): Promise<void> {
  return controller.holdControlsDuring(async () => {
    const text = await wholeSubtitleText(source);
    // Null ends quietly, because the viewer gave up waiting. An empty text is not null, so it goes
    // on to the check for cue lines below.
    if (text === null || controller.isDisposed) return;
    if (!hasCueLines(text)) {
      tell(pick("No se pudo leer el subtítulo original.", "The original subtitle could not be read."));
      return;
    }
    const language = await chooseLanguage(controller);
    if (language === null || controller.isDisposed) return;
    const translated = await translateInDialog({
      text,
      language,
      label: source.name ?? "Subtitle",
      colors: dialogColors(),
    });
    // Another film may play by now
    const isWanted = () => !controller.isDisposed && controller.state.subtitleSources.peek().includes(source);
    // `includes` compares by identity, so a source that was replaced by an equal copy counts as
    // gone. The same check is handed on, because saving takes time too.
    if (translated === null || !isWanted()) return;
    await showTranslation(controller, source, language, writeSyncedSrt(parseSubtitles(translated), inStep), isWanted);
  });
}

async function showTranslation(
  controller: TarvixController,
  { name }: TarvixSubtitlesSource,
  language: string,
  content: string,
  isWanted: () => boolean,
): Promise<void> {
  // Read before the first await: nothing can run between the caller's `isWanted` check and this
  // line, so the film is still the one that the source was listed with.
  const film = controller.state.dataSource.peek();
  const saved = await saveTranslatedSubtitleFile(name ?? "subtitle", language, content, film);
  // When the film has changed meanwhile, the saved file stays, but neither the new source nor a
  // message reaches the player.
  if (!isWanted()) return;
  if (saved === null) {
    tell(pick("No se pudo guardar el subtítulo traducido.", "The translated subtitle could not be saved."));
    return;
  }
  // A nameless source and a code "xx" that the names lack give "Subtitle · xx".
  const translation = createSubtitlesSource({
    type: "memory",
    name: `${name ?? "Subtitle"} · ${translationLanguageNames.get(language) ?? language}`,
    urls: [saved],
    content,
    language,
    codec: "srt",
  });
  await controller.upsertSubtitleSource(translation);
  tell(pick("Subtítulo traducido guardado y seleccionado.", "Translated subtitle saved and selected."));
}

function chooseLanguage(controller: TarvixController): Promise<string | null> {
  return showPlayerDialog<string>(controller, {
    title: pick("Traducir a…", "Translate to…"),
    maxWidth: 368,
    class: "language-dialog",
    content: (dialog) => (
      <div class="player-look">
        <Choices
          choices={[...translationLanguageNames].map(([code, name]) => ({
            label: name,
            detail: code,
            // The code, not the shown name, becomes the dialog's result.
            choose: () => dialog.close(code),
          }))}
        />
      </div>
    ),
    actions: (dialog) => <CancelButton onTap={() => dialog.close()} />,
  });
}
