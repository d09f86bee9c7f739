import { type ReadonlySignal, signal } from "@preact/signals";
import type { ControlledPlayback } from "../controlled_playback.ts";

export type SkipHint = { direction: -1 | 1; seconds: number; key: number };

const pressMs = 600;
/** How long after the last press of a key the video goes there. */
const settleMs = 450;
const followMs = 250;

/** Moving through the film: by finger, by mouse, by key, by double tap. */
export class Scrubber {
  readonly #playback: ControlledPlayback;
  readonly #target = signal<number | null>(null);
  readonly #hint = signal<SkipHint | null>(null);
  #presses = 0;
  #lastPress = 0;
  #settleTimer = 0;
  #hintTimer = 0;
  #followed = 0;
  #resumes = false;

  /** Where the viewer points to; null while nobody does. */
  readonly target: ReadonlySignal<number | null> = this.#target;
  /** A jump that was just made. */
  readonly hint: ReadonlySignal<SkipHint | null> = this.#hint;

  constructor(playback: ControlledPlayback) {
    this.#playback = playback;
  }

  get canSeek(): boolean {
    return this.#playback.durationMs > 0;
  }

  begin(): void {
    if (!this.canSeek) return;
    clearTimeout(this.#settleTimer);
    this.#resumes = this.#playback.isPlaying.value;
    if (this.#resumes) this.#playback.pause();
  }

  /** The picture follows, as fast as the medium allows. */
  dragTo(positionMs: number): void {
    if (!this.canSeek) return;
    this.#target.value = this.#limited(positionMs);
    if (this.#playback.isSeeking || performance.now() - this.#followed < followMs) return;
    this.#followed = performance.now();
    this.#playback.seek(this.#target.value);
  }

  end(): void {
    this.#arrive();
    if (this.#resumes) void this.#playback.play();
    this.#resumes = false;
  }

  /** An arrow key, pressed or held: the longer, the further each step goes. */
  step(direction: -1 | 1): void {
    if (!this.canSeek) return;
    const now = performance.now();
    this.#presses = now - this.#lastPress < pressMs ? this.#presses + 1 : 0;
    this.#lastPress = now;
    const seconds = this.#presses < 4 ? 10 : this.#presses < 12 ? 20 : this.#presses < 24 ? 40 : 90;
    const longest = Math.max(10_000, this.#playback.durationMs / 40);
    const from = this.#target.value ?? this.#playback.positionMs.value;
    this.#target.value = this.#limited(from + direction * Math.min(seconds * 1000, longest));
    clearTimeout(this.#settleTimer);
    this.#settleTimer = window.setTimeout(() => this.#arrive(), settleMs);
  }

  /** At once; several jumps that way in a row are shown as one. */
  skip(seconds: number): void {
    if (!this.canSeek) return;
    this.#playback.seek(this.#playback.positionMs.value + seconds * 1000);
    const direction = seconds < 0 ? -1 : 1;
    const before = this.#hint.value;
    const sum = (before?.direction === direction ? before.seconds : 0) + Math.abs(seconds);
    this.#hint.value = { direction, seconds: sum, key: (before?.key ?? 0) + 1 };
    clearTimeout(this.#hintTimer);
    this.#hintTimer = window.setTimeout(() => {
      this.#hint.value = null;
    }, 650);
  }

  /** Goes there now instead of in a moment. */
  settle(): void {
    if (this.#target.value !== null) this.#arrive();
  }

  forget(): void {
    clearTimeout(this.#settleTimer);
    this.#target.value = null;
    this.#resumes = false;
  }

  #arrive(): void {
    clearTimeout(this.#settleTimer);
    const target = this.#target.value;
    if (target !== null) this.#playback.seek(target);
    this.#target.value = null;
    this.#presses = 0;
  }

  #limited(positionMs: number): number {
    return Math.min(this.#playback.durationMs, Math.max(0, positionMs));
  }
}
