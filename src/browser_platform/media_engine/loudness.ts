import type { MediaVolume } from "../../platform/media_volume.ts";

/** Some phones leave the volume to their buttons. */
export function canSetVolume(): boolean {
  const probe = document.createElement("video");
  probe.volume = 0.5;
  return probe.volume === 0.5;
}

/** How loud an element is: its own volume, the device's media volume, and a gain above what the element can do alone. */
export class Loudness {
  readonly #video: HTMLVideoElement;
  readonly #stopHearing: () => void;
  #volume = 1;
  #deviceVolume = 1;
  #gain = 1;
  #amplifier: { context: AudioContext; node: GainNode } | null = null;

  constructor(video: HTMLVideoElement, device: MediaVolume) {
    this.#video = video;
    this.#stopHearing = device.onChange((value) => {
      this.#deviceVolume = value;
      this.#apply();
    });
  }

  setVolume(volume: number): void {
    this.#volume = Math.min(1, Math.max(0, volume));
    this.#apply();
  }

  setGain(gain: number): void {
    this.#gain = Math.max(1, gain);
    if (this.#amplifier) this.#amplifier.node.gain.value = this.#gain;
    else if (!this.#video.paused) void this.amplify();
  }

  /**
   * Only while something plays: the browser keeps an audio graph silent until the page was touched, and an element
   * that was led into it would be silent with it.
   */
  async amplify(): Promise<void> {
    if (this.#gain === 1 || this.#amplifier) return;
    const context = new AudioContext();
    const node = new GainNode(context, { gain: this.#gain });
    this.#amplifier = { context, node };
    await Promise.race([context.resume(), new Promise((resolve) => setTimeout(resolve, 1000))]);
    if (context.state !== "running") {
      this.#amplifier = null;
      await context.close();
      return;
    }
    node.gain.value = this.#gain;
    context.createMediaElementSource(this.#video).connect(node).connect(context.destination);
  }

  close(): void {
    this.#stopHearing();
    void this.#amplifier?.context.close();
  }

  #apply(): void {
    this.#video.volume = this.#volume * this.#deviceVolume;
    // Works where the volume can't be set, too
    this.#video.muted = this.#volume * this.#deviceVolume === 0;
  }
}
