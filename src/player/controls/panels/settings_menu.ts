/*
 * Builds the entries for a player's settings and shows them as one menu. `filmPanels` gives the
 * film's own panels by name, so that a caller can pick from them; `showSettingsMenu` puts the
 * general settings before them and the configured extra items after them. Choosing a line closes
 * the menu before its action runs.
 */
import {
  AudioTrackIcon,
  pick,
  QualityIcon,
  SettingsIcon,
  SpeedIcon,
  SubtitlesIcon,
  TuneIcon,
} from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { showAudioPanel } from "../../panels/audio_panel.ts";
import { showQualityPanel } from "../../panels/quality_panel.ts";
import { showSubtitleChooser } from "../../panels/subtitle_chooser.ts";
import type { Choice } from "./choices.tsx";
import { showEnginePanel } from "./engine_panel.ts";
import { showChoicePanel } from "./show_side_panel.tsx";
import { showSpeedPanel } from "./speed_panel.ts";

/** The panels that belong to the film itself. */
export function filmPanels(controller: TarvixController) {
  // Read through `.value`, so a menu being drawn follows a change of translation.
  const texts = controller.state.translations.value;
  return {
    speed: { icon: SpeedIcon, label: texts.playbackSpeedText, choose: () => void showSpeedPanel(controller) },
    subtitles: { icon: SubtitlesIcon, label: texts.subtitlesText, choose: () => void showSubtitleChooser(controller) },
    quality: { icon: QualityIcon, label: texts.qualityText, choose: () => void showQualityPanel(controller) },
    audio: { icon: AudioTrackIcon, label: texts.audioText, choose: () => void showAudioPanel(controller) },
    engine: { icon: TuneIcon, label: "Player", choose: () => void showEnginePanel(controller) },
  } satisfies Record<string, Choice>;
}

export function showSettingsMenu(controller: TarvixController): Promise<void> {
  // The entries are passed as a function because the panel builds them again at each drawing. The
  // undefined title leaves the heading empty, while the sheet still gets its default label.
  return showChoicePanel(controller, undefined, () => {
    const { speed, subtitles, quality, audio, engine } = filmPanels(controller);
    const more = controller.controlsConfiguration.overflowMenuItems;
    return [
      {
        icon: SettingsIcon,
        label: pick("Configuración", "Settings"),
        // `void` lets the promise go: the menu's own promise doesn't wait for these settings to
        // close.
        choose: () => void controller.showPlayerSettings(),
      },
      speed,
      subtitles,
      quality,
      audio,
      engine,
      ...more.map(({ icon, title, onTap }) => ({ icon, label: title, choose: onTap })),
    ];
  });
}
