import type { ControlledPlayer } from "../controlled_player.ts";

/** Where the film stands, or where the viewer points to. Out of view, it calls for no drawing. */
export function shownPosition({ playback, scrubber, areControlsInView }: ControlledPlayer): number {
  const { positionMs } = playback;
  return scrubber.target.value ?? (areControlsInView.value ? positionMs.value : positionMs.peek());
}
