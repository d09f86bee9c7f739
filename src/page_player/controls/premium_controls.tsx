/*
 * Draws the premium set: titles and actions above, skipping and playing in the centre, and below
 * them the time row, a strip of option pills and the remaining buttons. It uses the base state as
 * it is, so play is passed on to the controller even before a duration is known. The play button
 * also receives the loading state, which the other two sets leave out.
 */
import { useState } from "preact/hooks";
import { OptionTile } from "../../player_kit/controls/option_tile.tsx";
import { PlayPauseButton } from "../../player_kit/controls/play_pause_button.tsx";
import { SkipButton } from "../../player_kit/controls/skip_button.tsx";
import { ScaleIcon } from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { filmPanels } from "../menus/settings_menu.ts";
import { FullScreenButton, LockButton, MenuButton, MuteButton, PictureInPictureButton } from "./bar_buttons.tsx";
import { BottomBar } from "./bottom_bar.tsx";
import { ControlsLayer } from "./controls_layer.tsx";
import { ControlsStateBase } from "./controls_state_base.ts";
import { TimeRow } from "./time_row.tsx";
import { TopBar } from "./top_bar.tsx";
import "./premium_controls.css";

/** Those of the application's own player pages. */
export function PremiumControls({ controller }: { readonly controller: TarvixController }) {
  const [controls] = useState(() => new ControlsStateBase(controller));
  // The double tap below uses the scrubber itself, since controls.skip would also show the bars. A
  // side of -1 gives 10 * -1, ten seconds back, while side 0 or a film that can't be sought has no
  // action.
  const { scrubber, playback, isLive } = controls;
  // Only a null or undefined title falls back to premiumControlsTitle. An empty one is kept, and
  // TopBar then draws no heading.
  const { title, optionTitle, topBarActions } = controller.controlsConfiguration;
  return (
    <ControlsLayer
      controls={controls}
      set="premium"
      doubleTap={(side) => (side !== 0 && scrubber.canSeek ? () => scrubber.skip(10 * side) : null)}
    >
      <TopBar controls={controls} title={title ?? controller.state.premiumControlsTitle.value} subtitle={optionTitle}>
        {topBarActions.length > 0 && <div class="premium-actions">{topBarActions}</div>}
        <PictureInPictureButton controls={controls} />
        <MenuButton controls={controls} />
      </TopBar>
      <div class="premium-centre">
        <SkipButton direction={-1} size={27} hidden={isLive} press={() => controls.skip(-10)} />
        <PlayPauseButton
          isPlaying={playback.isPlaying.value}
          isFinished={controls.isFinished.value}
          isLoading={controls.isLoading.value}
          press={() => controls.togglePlay()}
        />
        <SkipButton direction={1} size={27} hidden={isLive} press={() => controls.skip(10)} />
      </div>
      <BottomBar>
        <div class="premium-time">
          <TimeRow controls={controls} />
        </div>
        <OptionPills controls={controls} />
        <MuteButton controls={controls} />
        <LockButton controls={controls} />
        <FullScreenButton controls={controls} />
      </BottomBar>
    </ControlsLayer>
  );
}

function OptionPills({ controls }: { readonly controls: ControlsStateBase }) {
  // The same panels as in the material set, but without full screen, which has its own button in
  // this bottom bar.
  const { subtitles, audio, speed, quality, engine } = filmPanels(controls.controller);
  const scaling = {
    icon: ScaleIcon,
    label: controls.controller.state.translations.value.videoScalingText,
    choose: () => controls.cycleFit(),
  };
  // Labels are the keys here, so they must differ from one another.
  return (
    <nav class="premium-pills">
      {[subtitles, audio, speed, quality, scaling, engine].map(({ icon, label, choose }) => (
        <OptionTile key={label} icon={icon} label={label} onTap={choose} />
      ))}
    </nav>
  );
}
