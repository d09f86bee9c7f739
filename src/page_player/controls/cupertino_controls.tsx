/*
 * Draws the cupertino set: a top row of buttons, and a bottom bar with skipping, play or pause and
 * the time left. Its state object narrows when a film may start and sets the volume on the video
 * controller directly. A double tap anywhere on the film toggles playing, and the skip buttons are
 * hidden for a live stream.
 */
import { useState } from "preact/hooks";
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { SkipButton } from "../../player_kit/controls/skip_button.tsx";
import { PauseIcon, PlayIcon, pick } from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import type { VideoValue } from "../engines/video_value.ts";
import { FullScreenButton, LockButton, MenuButton, MuteButton, PictureInPictureButton } from "./bar_buttons.tsx";
import { BottomBar } from "./bottom_bar.tsx";
import { ControlsLayer } from "./controls_layer.tsx";
import { ControlsStateBase } from "./controls_state_base.ts";
import { TimeRow } from "./time_row.tsx";
import { TopBar } from "./top_bar.tsx";
import "./cupertino_controls.css";

class CupertinoControlsState extends ControlsStateBase {
  /**
   * Without a duration only a live stream may start. For any other film togglePlay shows the bars
   * and stops there.
   */
  protected override canPlay({ duration }: VideoValue): boolean {
    return duration !== null || this.isLive;
  }

  /** Nobody is told. */
  protected override async setVolume(volume: number): Promise<void> {
    // Goes past the controller's own setVolume, which the base class would call. While there is no
    // video controller, nothing happens and the promise still resolves.
    await this.controller.state.videoController.peek()?.setVolume(volume);
  }
}

/** A row of dark buttons above the film and one dark bar below it. */
export function CupertinoControls({ controller }: { readonly controller: TarvixController }) {
  // The initialiser runs once per mount, so the state outlives renders. Another controller in the
  // props would not replace it; that takes a new mount.
  const [controls] = useState(() => new CupertinoControlsState(controller));
  const { title, topBarActions } = controller.controlsConfiguration;
  const { isLive } = controls;
  const isPlaying = controls.playback.isPlaying.value;
  return (
    <ControlsLayer controls={controls} set="cupertino" doubleTap={() => () => controls.togglePlay()}>
      <TopBar controls={controls} title={title}>
        <FullScreenButton controls={controls} />
        <PictureInPictureButton controls={controls} />
        {topBarActions}
        <MuteButton controls={controls} />
        <LockButton controls={controls} />
        <MenuButton controls={controls} />
      </TopBar>
      <BottomBar>
        <div class="cupertino-bar">
          <SkipButton direction={-1} size={24} hidden={isLive} press={() => controls.skip(-10)} />
          <IconButton
            class="cupertino-bar__play"
            icon={isPlaying ? PauseIcon : PlayIcon}
            size={28}
            label={isPlaying ? pick("Pausa", "Pause") : pick("Reproducir", "Play")}
            press={() => controls.togglePlay()}
          />
          <SkipButton direction={1} size={24} hidden={isLive} press={() => controls.skip(10)} />
          <TimeRow controls={controls} hasPreview={false} endsWith="rest" />
        </div>
      </BottomBar>
    </ControlsLayer>
  );
}
