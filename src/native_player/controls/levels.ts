/*
 * Keeps volume and brightness between 0 and 1 and names the kind that was just changed, for as
 * long as an indicator should show it. Volume takes a round trip: set passes it to the media
 * volume, and the signal follows only once onChange reports it. Brightness has no such source and
 * is written directly.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import type { MediaVolume } from "../../platform/media_volume.ts";
import type { LevelKind } from "../../player_kit/controls/notices/level_indicator.tsx";

const shownMs = 900;

/** How bright and how loud, 0 to 1, and which of them was changed just now. */
export class Levels {
  readonly #mediaVolume: MediaVolume;
  readonly #volume = signal(1);
  readonly #brightness = signal(1);
  readonly #changing = signal<LevelKind | null>(null);
  /**
   * The last volume above zero. Muting at 0.6 reports 0 and leaves this at 0.6, which the next
   * toggle sets again.
   */
  #audible = 1;
  #timer = 0;

  readonly volume: ReadonlySignal<number> = this.#volume;
  /** Of the picture: a page can't reach the screen's own. */
  readonly brightness: ReadonlySignal<number> = this.#brightness;
  readonly changing: ReadonlySignal<LevelKind | null> = this.#changing;

  constructor(mediaVolume: MediaVolume) {
    this.#mediaVolume = mediaVolume;
    mediaVolume.onChange((volume) => {
      this.#volume.value = volume;
      if (volume > 0) this.#audible = volume;
    });
  }

  set(kind: LevelKind, level: number): void {
    const limited = Math.min(1, Math.max(0, level));
    if (kind === "volume") void this.#mediaVolume.set(limited);
    else this.#brightness.value = limited;
    this.#changing.value = kind;
    // A further change starts the 900 ms anew, so the indicator stays through a whole drag.
    clearTimeout(this.#timer);
    this.#timer = window.setTimeout(() => {
      this.#changing.value = null;
    }, shownMs);
  }

  toggleMute(): void {
    this.set("volume", this.#volume.value > 0 ? 0 : this.#audible);
  }
}
