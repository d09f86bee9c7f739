/*
 * Draws the material set, the one with both compact icons and a row of worded actions. Both routes
 * end in the same methods of the state object, so scaling and full screen behave alike whichever
 * is pressed. The place of the play button depends on the stream: between the skip buttons for a
 * film, beside the time row for a live stream, which has no centre group. A double tap has no
 * action here.
 */
import { useState } from "preact/hooks";
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { PlayPauseButton } from "../../player_kit/controls/play_pause_button.tsx";
import { SkipButton } from "../../player_kit/controls/skip_button.tsx";
import { type Icon, ScaleIcon } from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import type { VideoValue } from "../engines/video_value.ts";
import { filmPanels } from "../menus/settings_menu.ts";
import {
  FullScreenButton,
  fullScreenIcon,
  fullScreenLabel,
  LockButton,
  MenuButton,
  MuteButton,
  PictureInPictureButton,
} from "./bar_buttons.tsx";
import { BottomBar } from "./bottom_bar.tsx";
import { ControlsLayer } from "./controls_layer.tsx";
import { ControlsStateBase } from "./controls_state_base.ts";
import { TimeRow } from "./time_row.tsx";
import { TopBar } from "./top_bar.tsx";
import "./material_controls.css";

class MaterialControlsState extends ControlsStateBase {
  protected override canPlay({ duration }: VideoValue): boolean {
    // Stricter than the base class, which lets any film start. A live stream is no exception: it
    // too waits for a duration, and 0 is enough.
    return duration !== null;
  }
}

/** Those of a player that asks for no others. */
export function MaterialControls({ controller }: { readonly controller: TarvixController }) {
  // Built once per mount and kept through later renders, so the remembered volume and the state of
  // the bars survive them.
  const [controls] = useState(() => new MaterialControlsState(controller));
  const { playback, bars, isLive } = controls;
  const { title, topBarActions } = controller.controlsConfiguration;
  // Made once and placed in one of two spots below, which exclude each other through isLive. Its
  // signals are read during render, so a change of playing or finished state draws the set again.
  const playPause = (
    <PlayPauseButton
      isPlaying={playback.isPlaying.value}
      isFinished={controls.isFinished.value}
      press={() => controls.togglePlay()}
    />
  );
  return (
    <ControlsLayer controls={controls} set="material" doubleTap={() => null}>
      <TopBar controls={controls} title={title}>
        {/* The row can be scrolled, which is something that the viewer does */}
        <div class="material-extras" onPointerMove={() => bars.show()} onScroll={() => bars.show()}>
          {topBarActions}
          <PictureInPictureButton controls={controls} />
        </div>
        <LockButton controls={controls} />
        <MenuButton controls={controls} />
      </TopBar>
      {!isLive && (
        <div class="material-centre">
          <SkipButton direction={-1} size={30} press={() => controls.skip(-10)} />
          {playPause}
          <SkipButton direction={1} size={30} press={() => controls.skip(10)} />
        </div>
      )}
      <BottomBar>
        <div class="material-time">
          {isLive && playPause}
          <TimeRow controls={controls} hasPreview={false} />
          <MuteButton controls={controls} />
          <span class="material-compact">
            <IconButton icon={ScaleIcon} label={scalingLabel(controls)} press={() => controls.cycleFit()} />
            <FullScreenButton controls={controls} />
          </span>
        </div>
        <Actions controls={controls} />
      </BottomBar>
    </ControlsLayer>
  );
}

/** Where there is room for words. */
function Actions({ controls }: { readonly controls: ControlsStateBase }) {
  // The panels come with an icon, a label and a choose function. Scaling and full screen are given
  // the same shape below, so that one map can draw them all.
  const { subtitles, audio, speed, quality, engine } = filmPanels(controls.controller);
  const scaling = { icon: ScaleIcon, label: scalingLabel(controls), choose: () => controls.cycleFit() };
  const fullScreen = {
    icon: fullScreenIcon(controls),
    label: fullScreenLabel(),
    choose: () => controls.toggleFullScreen(),
  };
  // The label serves as key, so no two actions may carry the same text in any language.
  return (
    <nav class="material-actions">
      {[subtitles, audio, speed, quality, scaling, engine, fullScreen].map((action) => (
        <Action key={action.label} {...action} />
      ))}
    </nav>
  );
}

interface ActionProps {
  readonly icon: Icon;
  readonly label: string;
  readonly choose: () => void;
}

/**
 * The icon is renamed with a capital because JSX takes a lower-case tag for an HTML element, not a
 * component.
 */
function Action({ icon: Glyph, label, choose }: ActionProps) {
  return (
    <button type="button" class="material-action action" onClick={choose}>
      <Glyph size={21} aria-hidden="true" />
      <span>{label}</span>
    </button>
  );
}

function scalingLabel({ controller }: ControlsStateBase): string {
  // Reads the signal's value, so a component that calls this while rendering follows a change of
  // translations.
  return controller.state.translations.value.videoScalingText;
}
