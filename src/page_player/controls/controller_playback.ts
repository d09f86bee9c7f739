import { computed } from "@preact/signals";
import type { ControlledPlayback } from "../../player_kit/controls/controlled_playback.ts";
import { errorText, log } from "../../shared/log.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";

/** Ends when it is over, however it went. */
export async function attempt(what: string, action: Promise<unknown>): Promise<void> {
  try {
    await action;
  } catch (error) {
    log(`Unable to ${what}: ${errorText(error)}`);
  }
}

/** The film of a controller, as the shared controls drive it. */
export class ControllerPlayback implements ControlledPlayback {
  readonly #controller: TarvixController;
  readonly #duration = computed(() => this.#controller.displayValue.value.duration ?? 0);
  /** The engine takes every place that it is sent to, and goes to the last of them. */
  readonly canFollow = true;
  readonly isPlaying = computed(() => this.#controller.displayValue.value.isPlaying);
  readonly positionMs = computed(() => this.#controller.displayValue.value.position);
  readonly buffered = computed(() =>
    this.#controller.displayValue.value.buffered.map(({ start, end }) => [start, end] as const),
  );

  constructor(controller: TarvixController) {
    this.#controller = controller;
  }

  get durationMs(): number {
    return this.#duration.value;
  }

  play(): Promise<void> {
    return attempt("play", this.#controller.play());
  }

  /** Only for the length of a drag: nobody is told. */
  async pause(): Promise<void> {
    const player = this.#controller.state.videoController.peek();
    if (player) await attempt("pause", player.pause());
  }

  seek(positionMs: number): Promise<void> {
    return attempt("seek", this.#controller.seekTo(Math.round(positionMs)));
  }

  async thumbnail(): Promise<null> {
    return null;
  }
}
