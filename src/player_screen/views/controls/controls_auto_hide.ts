import { ControlsStateBase } from "../../../player/controls/sets/controls_state_base.ts";

/** Of the page's own controls, which stay as long as the film stands still. */
export class ControlsAutoHide extends ControlsStateBase {
  protected override mayHide(): boolean {
    return super.mayHide() && this.playback.isPlaying.peek();
  }
}
