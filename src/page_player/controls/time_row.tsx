import { SeekBar } from "../../player_kit/controls/seek/seek_bar.tsx";
import type { ControlsStateBase } from "./controls_state_base.ts";
import { TimeLabel } from "./time_label.tsx";

interface TimeRowProps {
  readonly controls: ControlsStateBase;
  /** As for the seek bar. */
  readonly hasPreview?: boolean;
  /** Default: how long the film is. */
  readonly endsWith?: "duration" | "rest";
  /** All times have them, however short the film is. */
  readonly hasHours?: boolean;
}

/** Where the film is between its beginning and its end; a live stream has neither. */
export function TimeRow({ controls, hasPreview, endsWith = "duration", hasHours }: TimeRowProps) {
  if (controls.isLive) {
    return <strong class="live-label">{controls.controller.state.translations.value.liveText}</strong>;
  }
  return (
    <>
      <TimeLabel controls={controls} shows="position" hasHours={hasHours} />
      <SeekBar player={controls} hasPreview={hasPreview} hasHours={hasHours} />
      <TimeLabel controls={controls} shows={endsWith} hasHours={hasHours} />
    </>
  );
}
