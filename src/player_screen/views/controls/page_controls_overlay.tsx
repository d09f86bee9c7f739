/*
 * Lays the page's own controls over its player: titles and actions above, play in the middle, time
 * and track choices below. One controls state, made from the controller around it, is shared by
 * the layer, the play button and the time row. The same state is handed out through shownBy, so
 * the parent can show and hide what is drawn here.
 */
import type { RefObject } from "preact";
import { useLayoutEffect, useState } from "preact/hooks";
import { BottomBar } from "../../../page_player/controls/bottom_bar.tsx";
import { ControlsLayer } from "../../../page_player/controls/controls_layer.tsx";
import { ControlsStateBase } from "../../../page_player/controls/controls_state_base.ts";
import { TimeRow } from "../../../page_player/controls/time_row.tsx";
import { useController } from "../../../page_player/frame/picture/controller_provider.tsx";
import { filmPanels } from "../../../page_player/menus/settings_menu.ts";
import { OptionTile } from "../../../player_kit/controls/option_tile.tsx";
import { PlayPauseButton } from "../../../player_kit/controls/play_pause_button.tsx";
import { PlayerActionRow, type PlayerActionRowProps } from "./player_action_row.tsx";
import "./page_controls_overlay.css";

interface PageControlsOverlayProps extends PlayerActionRowProps {
  /** Is given what shows and hides them. */
  readonly shownBy: RefObject<ControlsStateBase | null>;
}

/** The page's own controls over its player, made for a remote control. */
export function PageControlsOverlay({ page, sheets, shownBy }: PageControlsOverlayProps) {
  const controller = useController();
  // Made by the initialiser so that it is created once and outlives renders; a new one each time
  // would lose whether the controls are showing. It stays bound to the controller of the first
  // render.
  const [controls] = useState(() => new ControlsStateBase(controller));
  useLayoutEffect(() => {
    // A layout effect fills the ref before the browser paints and empties it on removal, so the
    // parent must expect null before and after.
    shownBy.current = controls;
    return () => {
      shownBy.current = null;
    };
  }, [controls]);
  const { title, optionTitle } = controller.controlsConfiguration;
  // Two panels of the film's settings, each drawn below as a tile that opens its choice.
  const { subtitles, audio } = filmPanels(controller);
  return (
    <ControlsLayer controls={controls} set="tv" doubleTap={() => null}>
      <header class="page-controls__top">
        <div class="page-controls__titles">
          <h1>{title}</h1>
          {optionTitle && <p>{optionTitle}</p>}
        </div>
        <PlayerActionRow page={page} sheets={sheets} />
      </header>
      <div class="page-controls__centre">
        <PlayPauseButton
          isPlaying={controls.playback.isPlaying.value}
          isFinished={controls.isFinished.value}
          isLoading={controls.isLoading.value}
          autofocus
          press={() => controls.togglePlay()}
        />
      </div>
      <BottomBar>
        <div class="page-controls__time">
          <TimeRow controls={controls} hasHours />
        </div>
        {[subtitles, audio].map(({ icon, label, choose }) => (
          <OptionTile key={label} icon={icon} label={label} onTap={choose} />
        ))}
      </BottomBar>
    </ControlsLayer>
  );
}
