/*
 * Builds the video part of the settings, with a small component for each control. Most values are
 * read from signals held by the appStateController, and changes go out through the setters of the
 * options modules, so the tiles hold no copies of their own. The engine is the exception: it has
 * its own signal and is loaded when its tile mounts. Simple on/off options share OptionSwitchRow,
 * while background audio and media downloads use the switch row directly because each has its own
 * setter.
 */
import type { Signal } from "@preact/signals";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { playerEngineLabel } from "../../../player_kit/settings/engine_preference.ts";
import { showPlayerSettings } from "../../../player_kit/settings/screen/show_player_settings.ts";
import { find } from "../../../services/registry.ts";
import type { VideoScale } from "../../../shared/video_scale.ts";
import {
  DownloadIcon,
  pick,
  RestartIcon,
  SettingsActionRow,
  SettingsRadioRow,
  SettingsSection,
  SettingsSwitchRow,
} from "../../../ui_kit/index.ts";
import { setMediaDownloadsEnabled } from "../../options/media_downloads.ts";
import {
  loadPlayerEngine,
  offeredPlayerEngines,
  playerEngine,
  playerEngineAdvice,
  playerEngineTitle,
  selectPlayerEngine,
} from "../../options/player_engine.ts";
import { confirmRestoreVideoOptions, restoreTitle } from "../../options/restore_video_options.ts";
import {
  setBackgroundAudio,
  setOption,
  videoOptions,
  videoOptionTitles,
  volumeBoostLabel,
  volumeBoosts,
} from "../../options/video_options.ts";

export function VideoSection() {
  // Controls wrapped in !isTv are left out on a TV. What remains there is the engine, picture
  // scale, volume boost, seek option, options prompt and the restore row.
  const { isTv } = find("appStateController");
  return (
    <SettingsSection title={pick("Opciones de video", "Video options")}>
      <PlayerEngineTile />
      {!isTv && <BackgroundAudioTile />}
      <VideoScaleTile />
      <VolumeBoostTile />
      {!isTv && <FullscreenOnPlayTile />}
      <SeekOptionTile />
      <VideoOptionsPromptTile />
      {!isTv && <MediaDownloadsTile />}
      {!isTv && <CastTrackSelectionTile />}
      {!isTv && (
        <SettingsActionRow
          icon={DownloadIcon}
          title={pick("Configuración de reproducción de torrents", "Torrent playback settings")}
          onTap={() => void showPlayerSettings()}
        />
      )}
      <SettingsActionRow icon={RestartIcon} title={restoreTitle()} onTap={() => void confirmRestoreVideoOptions()} />
    </SettingsSection>
  );
}

function PlayerEngineTile() {
  // Starts the load once for each mount; `void` keeps the promise from being returned as the
  // effect's cleanup. Until the load ends, the row shows what the playerEngine signal already
  // holds.
  useEffect(() => void loadPlayerEngine(), []);
  return (
    <SettingsRadioRow
      title={playerEngineTitle()}
      description={playerEngineAdvice()}
      options={offeredPlayerEngines.map((value) => ({ value, label: playerEngineLabel(value) }))}
      value={playerEngine.value}
      onChange={(engine) => void selectPlayerEngine(engine)}
    />
  );
}

/**
 * Not an OptionSwitchRow, because the change must go through setBackgroundAudio and not through
 * the general setOption.
 */
function BackgroundAudioTile() {
  return (
    <SettingsSwitchRow
      title={pick("Reproducir en segundo plano", "Play in the background")}
      subtitle={pick(
        "Sigue sonando al salir de la app o con la pantalla apagada, con una notificación para controlarlo. Solo con el reproductor nativo; en TV no aplica.",
        "Keeps playing when you leave the app or the screen turns off, with a notification to control it. Native player only; not on TV.",
      )}
      isOn={find("appStateController").backgroundAudio.value}
      onChange={(isOn) => void setBackgroundAudio(isOn)}
    />
  );
}

/**
 * The type argument ties the option values to VideoScale, so a misspelt value fails to compile.
 * These strings are also what gets stored: the settings test writes "cover" and reads it back,
 * while "COVER" falls back to "fit".
 */
function VideoScaleTile() {
  return (
    <SettingsRadioRow<VideoScale>
      title={pick("Escala por defecto del video", "Default picture scale")}
      description={pick(
        "Cómo llena la pantalla el video al empezar. Puedes cambiarla mientras reproduces.",
        "How the video fills the screen when it starts. You can change it while playing.",
      )}
      options={[
        { value: "fit", label: pick("Ajustar (imagen completa)", "Fit (whole picture)") },
        { value: "cover", label: pick("Cubrir (recorta los bordes)", "Cover (crops the edges)") },
        { value: "fill", label: pick("Rellenar (estira)", "Fill (stretches)") },
      ]}
      value={find("appStateController").defaultVideoScale.value}
      onChange={(scale) => setOption(videoOptions.defaultVideoScale, scale)}
    />
  );
}

/**
 * Both the choices and their labels come from video_options, so a new boost is added there and not
 * here. The value in force has to equal one of volumeBoosts for an option to be marked.
 */
function VolumeBoostTile() {
  return (
    <SettingsRadioRow
      title={videoOptionTitles.defaultVolumeBoost()}
      description={pick(
        "Sube el volumen de todos los videos desde que empiezan. Por encima de 200% puede distorsionar.",
        "Raises the volume of every video from the start. Above 200% it may distort.",
      )}
      options={volumeBoosts.map((value) => ({ value, label: volumeBoostLabel(value) }))}
      value={find("appStateController").defaultVolumeBoost.value}
      onChange={(boost) => setOption(videoOptions.defaultVolumeBoost, boost)}
    />
  );
}

function FullscreenOnPlayTile() {
  return (
    <OptionSwitchRow
      title={pick("Pantalla completa al reproducir", "Full screen on play")}
      subtitle={pick(
        "Abre el reproductor en pantalla completa al iniciar la reproducción.",
        "Open the player in full screen when playback starts.",
      )}
      option={videoOptions.fullscreenOnPlay}
    />
  );
}

/**
 * The title comes from videoOptionTitles, and there is no subtitle.
 */
function SeekOptionTile() {
  return <OptionSwitchRow title={videoOptionTitles.seekOpt()} option={videoOptions.seekOpt} />;
}

function VideoOptionsPromptTile() {
  return <OptionSwitchRow title={videoOptionTitles.choiceOpt()} option={videoOptions.choiceOpt} />;
}

/**
 * Besides switching downloads on and off, this row can be the target of a jump from elsewhere:
 * whoever sets settingToShow to "mediaDownloads" before the settings open gets this row centred
 * and focused.
 */
function MediaDownloadsTile() {
  const row = useRef<HTMLButtonElement>(null);
  // A layout effect, since the button has to be in the document before it can be scrolled to, and
  // the jump should be done before the first paint.
  useLayoutEffect(() => {
    const appState = find("appStateController");
    // Any other request is left untouched, so that it isn't used up by the wrong row.
    if (appState.settingToShow !== "mediaDownloads") return;
    // The request counts once. If it stayed, each later mount of this tile would scroll here and
    // take the focus again.
    appState.settingToShow = null;
    // Relies on SettingsSwitchRow having put its button into the `row` ref by now; the assertion
    // would throw otherwise.
    row.current!.scrollIntoView({ block: "center" });
    // Without preventScroll the browser could scroll once more for the focus and undo the
    // centring.
    row.current!.focus({ preventScroll: true });
  }, []);
  return (
    <SettingsSwitchRow
      row={row}
      title={pick("Habilitar descargas de video", "Enable video downloads")}
      subtitle={pick(
        "Muestra Descargar al elegir qué hacer con una fuente. Desactivarlo no elimina las descargas existentes.",
        "Shows Download when choosing what to do with a source. Turning it off does not delete existing downloads.",
      )}
      isOn={find("appStateController").mediaDownloadsEnabled.value}
      onChange={(isOn, row) => void setMediaDownloadsEnabled(isOn, row)}
    />
  );
}

/**
 * Hidden on a TV by VideoSection; otherwise a plain stored option without a setter of its own.
 */
function CastTrackSelectionTile() {
  return (
    <OptionSwitchRow
      title={pick("Elegir pistas antes de enviar fuentes web a Chromecast", "Choose tracks before casting web sources")}
      subtitle={pick(
        "Se muestra siempre, aunque el video no traiga pistas: así puedes importar un subtítulo del dispositivo o de la nube. Los torrents y archivos locales siempre lo muestran.",
        "It always shows, even if the video has no tracks, so you can import a subtitle from the device or the cloud. Torrents and local files always show it.",
      )}
      option={videoOptions.castTrackSelectionOpt}
    />
  );
}

interface OptionSwitchRowProps {
  readonly title: string;
  readonly subtitle?: string;
  /**
   * Typed after seekOpt to stand for the on/off options. Options with other values, such as the
   * picture scale, need a radio row.
   */
  readonly option: typeof videoOptions.seekOpt;
}

/**
 * The whole binding of an on/off option: the option itself knows which signal of the app state
 * holds its value, and setOption takes the same option to change it. A tile only adds the words.
 */
function OptionSwitchRow({ title, subtitle, option }: OptionSwitchRowProps) {
  // Reading the signal's value during the render subscribes this row, so it redraws when the
  // option changes elsewhere, for example when the video options are restored.
  const value: Signal<boolean> = option.signal(find("appStateController"));
  return (
    <SettingsSwitchRow
      title={title}
      subtitle={subtitle}
      isOn={value.value}
      onChange={(isOn) => setOption(option, isOn)}
    />
  );
}
