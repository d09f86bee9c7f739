/*
 * Builds the settings menu of the player and the entries that lead to the panels of the film.
 * `filmPanels` answers those entries by key, so a caller can take single ones; `showSettingsMenu`
 * puts opening a medium and the settings before them and the configured overflow items after them.
 * Choosing an entry starts its panel without waiting for it to end.
 */
import type { Choice } from "../../player_kit/controls/panels/choices.tsx";
import { showChoicePanel } from "../../player_kit/controls/panels/show_side_panel.tsx";
import {
  AudioTrackIcon,
  FolderOpenIcon,
  pick,
  QualityIcon,
  SettingsIcon,
  SpeedIcon,
  SubtitlesIcon,
  TuneIcon,
} from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { showAudioPanel } from "./audio_panel.ts";
import { showEnginePanel } from "./engine_panel.ts";
import { promptAndOpenMedia } from "./open_media/open_media.ts";
import { showOpenMediaDialog } from "./open_media/open_media_dialog.tsx";
import { showQualityPanel } from "./quality_panel.ts";
import { showSpeedPanel } from "./speed_panel.ts";
import { showSubtitleChooser } from "./subtitles/subtitle_chooser.tsx";

/** The panels that belong to the film itself. */
export function filmPanels(controller: TarvixController) {
  // Read as `.value`, not peeked, so that whatever tracks signals around this call follows a
  // change of the texts.
  const texts = controller.state.translations.value;
  return {
    speed: { icon: SpeedIcon, label: texts.playbackSpeedText, choose: () => void showSpeedPanel(controller) },
    subtitles: { icon: SubtitlesIcon, label: texts.subtitlesText, choose: () => void showSubtitleChooser(controller) },
    quality: { icon: QualityIcon, label: texts.qualityText, choose: () => void showQualityPanel(controller) },
    audio: { icon: AudioTrackIcon, label: texts.audioText, choose: () => void showAudioPanel(controller) },
    engine: { icon: TuneIcon, label: pick("Reproductor", "Player"), choose: () => void showEnginePanel(controller) },
  } satisfies Record<string, Choice>;
}

/** `signal` ends when the player goes away. */
export function showSettingsMenu(controller: TarvixController, signal: AbortSignal): Promise<void> {
  // This menu passes no title, unlike the panels that it opens.
  return showChoicePanel(controller, undefined, () => {
    // The keys are known to the type checker because `filmPanels` uses `satisfies` and declares no
    // wider type, so a renamed key fails here.
    const { speed, subtitles, quality, audio, engine } = filmPanels(controller);
    // Asked inside the function, so each run takes the items as they are then.
    const more = controller.controlsConfiguration.overflowMenuItems();
    return [
      {
        icon: FolderOpenIcon,
        label: controller.state.translations.value.openMediaText,
        // With a controller given, the medium plays in this player and no `showPlayerPage` is
        // needed. Without `onCast` and `onDownload` the dialog offers playing only. If `signal`
        // has ended by the time the dialog answers, the entry is dropped.
        choose: () => void promptAndOpenMedia({ controller, screens: { showOpenMediaDialog }, signal }),
      },
      {
        icon: SettingsIcon,
        label: pick("Configuración", "Settings"),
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
