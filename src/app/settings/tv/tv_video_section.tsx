/*
 * Draws the video options of the TV settings as rows of tiles: switches, groups for one of several
 * values, and a last tile that asks to restore the options. The tiles keep no state of their own.
 * They read signals while rendering and write through setOption(), the state controller or
 * selectPlayerEngine(), and the changed signal draws the section again. The player engine is
 * loaded after the section mounts, so its group can first show the value held before that.
 */
import { useEffect } from "preact/hooks";
import { playerEngineLabel } from "../../../player_kit/settings/engine_preference.ts";
import type { TarvixQualityFirst } from "../../../player_kit/sources/data_source.ts";
import { forcedQualities } from "../../../player_kit/sources/data_source.ts";
import { find } from "../../../services/registry.ts";
import { CheckCircleIcon, pick, RadioIcon, RestartIcon } from "../../../ui_kit/index.ts";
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
  setOption,
  videoOptions,
  videoOptionTitles,
  volumeBoostLabel,
  volumeBoosts,
} from "../../options/video_options.ts";
import { TvRadioGroup, TvSection, TvTileRow } from "./tv_group.tsx";
import { TvTile, TvTileContent } from "./tv_tile.tsx";

export function TvVideoSection() {
  const state = find("appStateController");
  // The void matters: an effect may return nothing but a cleanup function, and without it the
  // arrow would return what loadPlayerEngine() gives. The empty list runs the load once per mount.
  useEffect(() => void loadPlayerEngine(), []);
  return (
    <TvSection title={pick("Opciones de video", "Video options")}>
      <TvTileRow>
        <OptionSwitch text={videoOptionTitles.seekOpt()} option={videoOptions.seekOpt} />
        <OptionSwitch text={videoOptionTitles.choiceOpt()} option={videoOptions.choiceOpt} />
      </TvTileRow>
      <TvRadioGroup
        title={pick("Forzar calidad al reproducir (si está disponible)", "Force playback quality (when available)")}
        tile={{ width: 135, height: 50, zoom: 1.05 }}
        options={forcedQualities.map((value) => ({ value, label: qualityLabel(value) }))}
        value={state.forcedQuality.value}
        onChange={(quality) => state.setForcedQuality(quality)}
      />
      <TvRadioGroup
        title={playerEngineTitle()}
        note={playerEngineAdvice()}
        tile={{ width: 270, height: 50, zoom: 1.04 }}
        options={offeredPlayerEngines.map((value) => ({
          value,
          label: playerEngineLabel(value),
          viewKey: `tv-player-engine-${value}`,
        }))}
        value={playerEngine.value}
        onChange={(engine) => void selectPlayerEngine(engine)}
      />
      <TvRadioGroup
        title={videoOptionTitles.defaultVolumeBoost()}
        tile={{ width: 135, height: 50, zoom: 1.05 }}
        options={volumeBoosts.map((value) => ({ value, label: volumeBoostLabel(value) }))}
        value={state.defaultVolumeBoost.value}
        onChange={(boost) => setOption(videoOptions.defaultVolumeBoost, boost)}
      />
      <TvTileRow>
        <TvTile width={360} height={55} zoom={1.03} onTap={() => void confirmRestoreVideoOptions()}>
          <TvTileContent icon={RestartIcon} text={restoreTitle()} />
        </TvTile>
      </TvTileRow>
    </TvSection>
  );
}

interface OptionSwitchProps {
  readonly text: string;
  /**
   * Typed after seekOpt, so another option fits only if it has the same shape, as choiceOpt does.
   */
  readonly option: typeof videoOptions.seekOpt;
}

/**
 * Reads the option's signal from the state controller and, on a tap, stores the opposite of the
 * value that this render read. The role "switch" makes TvTile pick its "on" look when selected and
 * "off" otherwise.
 */
function OptionSwitch({ text, option }: OptionSwitchProps) {
  const isOn = option.signal(find("appStateController")).value;
  return (
    <TvTile role="switch" selected={isOn} width={300} height={55} zoom={1.03} onTap={() => setOption(option, !isOn)}>
      <TvTileContent icon={isOn ? CheckCircleIcon : RadioIcon} text={text} />
    </TvTile>
  );
}

/**
 * Has no default branch on purpose of the types: under strict checks, a quality added to the union
 * without a label here fails to compile, as the function could then end without a string.
 */
function qualityLabel(quality: TarvixQualityFirst): string {
  switch (quality) {
    case "auto":
      return pick("Automática", "Automatic");
    case "low":
      return pick("Baja", "Low");
    case "medium":
      return pick("Media", "Medium");
    case "high":
      return pick("Alta", "High");
  }
}
