import type { ReadonlySignal } from "@preact/signals";
import type { Bars } from "./bars.ts";
import type { ControlledPlayback } from "./controlled_playback.ts";
import type { Scrubber } from "./scrubber.ts";

/** A player that the shared controls belong to. */
export interface ControlledPlayer {
  readonly playback: ControlledPlayback;
  readonly scrubber: Scrubber;
  readonly bars: Bars<string>;
  /** Nothing has to be drawn anew while it is false. */
  readonly areControlsInView: ReadonlySignal<boolean>;
}
