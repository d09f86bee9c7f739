import { type ReadonlySignal, signal } from "@preact/signals";
import { lockOrientation, setFullscreen } from "../../browser_platform/window_controls.ts";

/** The browser's own full screen; without it the player fills the page all the same. */
export class Fullscreen {
  readonly #isOn = signal(false);
  readonly isOn: ReadonlySignal<boolean> = this.#isOn;

  constructor() {
    document.addEventListener("fullscreenchange", () => {
      this.#isOn.value = document.fullscreenElement !== null;
    });
  }

  /** Refused without a tap. */
  async enter(): Promise<void> {
    await setFullscreen(true);
    await lockOrientation("landscape").catch(() => {});
  }

  async leave(): Promise<void> {
    await setFullscreen(false);
  }

  async toggle(): Promise<void> {
    await (this.#isOn.value ? this.leave() : this.enter());
  }
}
