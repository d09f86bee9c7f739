import { formatDuration } from "../../player_kit/controls/format_duration.ts";
import { shownPosition } from "../../player_kit/controls/seek/shown_position.ts";
import type { ControlsStateBase } from "./controls_state_base.ts";

interface TimeLabelProps {
  readonly controls: ControlsStateBase;
  /** "rest": what is left of the film. */
  readonly shows: "position" | "duration" | "rest";
  readonly hasHours?: boolean;
}

/** As wide as the longest time of the film, so that nothing moves while it plays. */
export function TimeLabel({ controls, shows, hasHours }: TimeLabelProps) {
  const { durationMs } = controls.playback;
  const longest = durationMs > 0 ? formatDuration(durationMs, hasHours) : "--:--";
  if (shows === "duration") return <time data-longest={longest}>{longest}</time>;
  const position = shownPosition(controls);
  if (shows === "position") return <time data-longest={longest}>{formatDuration(position, hasHours)}</time>;
  return <time data-longest={`-${longest}`}>-{formatDuration(durationMs - position, hasHours)}</time>;
}
