import { SeekBar } from "../../player_kit/controls/seek/seek_bar.tsx";
import type { ControlsStateBase } from "./controls_state_base.ts";
import { TimeLabel } from "./time_label.tsx";

interface TimeRowProps {
  readonly controls: ControlsStateBase;
  /** As for the seek bar. */
  readonly hasPreview?: boolean;
  /** Default: how long the film is. */
  readonly endsWith?: "duration" | "rest";
}

/** Where the film is between its beginning and its end; a live stream has neither. */
export function TimeRow({ controls, hasPreview, endsWith = "duration" }: TimeRowProps) {
  if (controls.isLive) {
    return <strong class="live-label">{controls.controller.state.translations.value.liveText}</strong>;
  }
  return (
    <>
      <TimeLabel controls={controls} shows="position" />
      <SeekBar player={controls} hasPreview={hasPreview} />
      <TimeLabel controls={controls} shows={endsWith} />
    </>
  );
}
