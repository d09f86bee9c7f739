/*
 * Reads the stored engine and subtitle look side by side and writes them into the signals of the
 * shared state, then posts two events so that listeners read the new values.
 */
import { loadSubtitleStyle } from "../../player_kit/memory/subtitle_style.ts";
import { loadEnginePreference, saveEnginePreference } from "../../player_kit/settings/engine_preference.ts";
import { errorText, log } from "../../shared/log.ts";
import { resolveEngine } from "./opening/engine_choice.ts";
import type { ControllerState } from "./state/controller_state.ts";

/** What holds for every film: the engine and the look of the subtitles. */
export async function restorePreferences(state: ControllerState): Promise<void> {
  try {
    const [stored, { fontSize, fontColor }] = await Promise.all([loadEnginePreference(), loadSubtitleStyle()]);
    // The player may be disposed while storage is read; its state then stays untouched.
    if (state.isDisposed) return;
    if (stored !== null) {
      const engine = resolveEngine();
      state.requestedEngine.value = engine;
      state.activeEngine.value = engine;
      // A stored "auto" is kept, so the engine is resolved anew each time; another name that
      // differs from the resolved engine is overwritten.
      if (stored !== "auto" && stored !== engine) await saveEnginePreference(engine);
    }
    if (fontSize !== null) state.subtitleFontSize.value = fontSize;
    if (fontColor !== null) state.subtitleFontColor.value = fontColor;
    state.postControllerEvent("changeSubtitles");
    state.postControllerEvent("setupDataSource");
  } catch (error) {
    log(`Unable to restore Tarvix preferences: ${errorText(error)}`);
  }
}
