import type { Playback } from "./native_playback.ts";

/** The film pauses for what comes before it, and goes on afterwards if it had played. */
export class Interruption {
  readonly #playback: Playback;
  #resumes = false;

  constructor(playback: Playback) {
    this.#playback = playback;
  }

  begin(): void {
    this.#resumes ||= this.#playback.isPlaying.value;
    this.#playback.pause();
  }

  end(): void {
    if (this.#resumes) void this.#playback.play();
    this.#resumes = false;
  }

  /** The film stays as it is. */
  forget(): void {
    this.#resumes = false;
  }
}
