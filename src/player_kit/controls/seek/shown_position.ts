import type { ReadonlySignal } from "@preact/signals";
import type { ControlledPlayer } from "../controlled_player.ts";

/** What changes while the film plays; out of view, it calls for no drawing. */
export function whileInView<T>({ areControlsInView }: ControlledPlayer, changing: ReadonlySignal<T>): T {
  return areControlsInView.value ? changing.value : changing.peek();
}

/** Where the film stands, or where the viewer points to. */
export function shownPosition(player: ControlledPlayer): number {
  return player.scrubber.target.value ?? whileInView(player, player.playback.positionMs);
}
