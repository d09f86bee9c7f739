import { type ReadonlySignal, signal } from "@preact/signals";
import type { ControlledPlayback } from "./controlled_playback.ts";

export type SkipHint = { direction: -1 | 1; seconds: number; key: number };

const stepMs = 10_000;
/** How long after the last press of a key the video goes there. */
const settleMs = 350;

/** Moving through the film: by finger, by mouse, by key, by double tap. */
export class Scrubber {
  readonly #playback: ControlledPlayback;
  readonly #target = signal<number | null>(null);
  readonly #hint = signal<SkipHint | null>(null);
  #settleTimer = 0;
  #hintTimer = 0;
  #isDragged = false;
  /** Playback goes on once the last seek of a drag has arrived. */
  #resumes = false;
  /** Where the picture was sent during a drag. */
  #followedTo: number | null = null;
  #seeks = 0;
  #isSeeking = false;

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
    this.#isDragged = true;
    if (!this.#playback.isPlaying.value) return;
    this.#resumes = true;
    this.#playback.pause();
  }

  /** The picture follows, as fast as the medium allows. */
  dragTo(positionMs: number): void {
    if (!this.canSeek) return;
    const target = this.#limited(positionMs);
    this.#target.value = target;
    if (!this.#playback.canFollow) return;
    this.#followedTo = target;
    void this.#seek(target);
  }

  end(): void {
    this.#isDragged = false;
    this.#arrive();
    this.#resume();
  }

  /** An arrow key, pressed or held. */
  step(direction: -1 | 1): void {
    if (!this.canSeek) return;
    const from = this.#target.value ?? this.#playback.positionMs.value;
    this.#target.value = this.#limited(from + direction * stepMs);
    clearTimeout(this.#settleTimer);
    this.#settleTimer = window.setTimeout(() => this.#arrive(), settleMs);
  }

  /** Where steps were leading isn't wanted any more. */
  dropSteps(): void {
    if (this.#isDragged) return;
    clearTimeout(this.#settleTimer);
    this.#target.value = null;
  }

  /** At once; several jumps that way in a row are shown as one. */
  skip(seconds: number): void {
    if (!this.canSeek) return;
    void this.#seek(this.#limited(this.#playback.positionMs.value + seconds * 1000));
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
    if (target !== null && target !== this.#followedTo) void this.#seek(target);
    this.#followedTo = null;
    this.#target.value = null;
  }

  async #seek(positionMs: number): Promise<void> {
    const seek = ++this.#seeks;
    this.#isSeeking = true;
    await this.#playback.seek(positionMs);
    if (seek !== this.#seeks) return;
    this.#isSeeking = false;
    this.#resume();
  }

  #resume(): void {
    if (!this.#resumes || this.#isDragged || this.#isSeeking) return;
    this.#resumes = false;
    this.#playback.play();
  }

  #limited(positionMs: number): number {
    return Math.min(this.#playback.durationMs, Math.max(0, positionMs));
  }
}
