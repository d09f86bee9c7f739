/*
 * Lays out one of the player's control sets: buttons and title above the film, playback and time
 * below. A single state object, made from the controller, is handed to the buttons, labels and
 * seek bar, so they act on the same playback. For a live stream the time labels and the seek bar
 * give way to a live label, and the skip buttons are hidden. A double tap toggles playback, as the
 * play button does.
 */
import { useState } from "preact/hooks";
import { PauseIcon, PlayIcon, pick } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import type { VideoValue } from "../../video/video_value.ts";
import { IconButton } from "../icon_button.tsx";
import { SeekBar } from "../seek/seek_bar.tsx";
import { SkipButton } from "../skip_button.tsx";
import { TorrentStatusLine } from "../torrent/torrent_status_line.tsx";
import {
  FullScreenButton,
  LeadingButton,
  LockButton,
  MenuButton,
  MuteButton,
  PictureInPictureButton,
} from "./bar_buttons.tsx";
import { BottomBar } from "./bottom_bar.tsx";
import { ControlsLayer } from "./controls_layer.tsx";
import { ControlsStateBase } from "./controls_state_base.ts";
import { LiveLabel } from "./live_label.tsx";
import { TimeLabel } from "./time_label.tsx";
import "./cupertino_controls.css";

/**
 * Adapts the shared controls state to this set by overriding when playing is possible and how the
 * volume is set.
 */
class CupertinoControlsState extends ControlsStateBase {
  protected override canPlay({ duration }: VideoValue): boolean {
    // A live stream may have no duration, so a null one rules out playing just for other films.
    return duration !== null || this.isLive;
  }

  /** Nobody is told. */
  protected override async setVolume(volume: number): Promise<void> {
    // Goes straight to the video controller. Before there is one, the call does nothing and still
    // resolves. `peek()` keeps a caller from subscribing.
    await this.controller.state.videoController.peek()?.setVolume(volume);
  }
}

/** A row of dark buttons above the film and one dark bar below it. */
export function CupertinoControls({ controller }: { readonly controller: TarvixController }) {
  // The initializer runs once per mounted component, so the scrub and the bars' timers survive
  // redrawing. A different `controller` prop later would not replace this object.
  const [controls] = useState(() => new CupertinoControlsState(controller));
  const { title, topBarActions } = controller.controlsConfiguration;
  const { isLive } = controls;
  // Reading the signal here redraws the component when playback starts or stops, which swaps the
  // button's icon and label together.
  const isPlaying = controls.playback.isPlaying.value;
  return (
    <ControlsLayer controls={controls} set="cupertino" doubleTap={() => () => controls.togglePlay()}>
      <header class="cupertino-top">
        <LeadingButton controls={controls} />
        <div class="cupertino-top__titles">
          {title && <h1>{title}</h1>}
          <TorrentStatusLine controller={controller} />
        </div>
        <FullScreenButton controls={controls} />
        <PictureInPictureButton controls={controls} />
        {topBarActions}
        <MuteButton controls={controls} />
        <LockButton controls={controls} />
        <MenuButton controls={controls} />
      </header>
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
          {isLive ? (
            <LiveLabel controls={controls} />
          ) : (
            <>
              <TimeLabel controls={controls} shows="position" />
              <SeekBar player={controls} hasPreview={false} />
              <TimeLabel controls={controls} shows="rest" />
            </>
          )}
        </div>
      </BottomBar>
    </ControlsLayer>
  );
}
