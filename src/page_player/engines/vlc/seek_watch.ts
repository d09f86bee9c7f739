/*
 * Decides whether a running seek is to be shown as buffering. begin starts a quiet period, and
 * only when that runs out does the flag rise and the callback fire, so a quick seek shows nothing.
 * Each playback value goes through follow, which ends the seek once it is done, too old or the
 * engine rests. The end isn't reported by the callback: the owner reads isBuffering again.
 */
import type { VlcPlaybackValue } from "./vlc_value.ts";

const nearMs = 1500;
const movedOnMs = 500;
const longestMs = 12_000;
const quietMs = 250;
const restingStates: readonly VlcPlaybackValue["state"][] = ["paused", "stopped", "ended", "error", "idle"];

/** A seek counts as buffering from shortly after its start until the film moves on behind its target. */
export class SeekWatch {
  readonly #onBuffering: () => void;
  #seek: { readonly target: number; readonly startedMs: number; landed: number | null } | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isBuffering = false;

  constructor(onBuffering: () => void) {
    this.#onBuffering = onBuffering;
  }

  get isBuffering(): boolean {
    return this.#isBuffering;
  }

  begin(target: number): void {
    // Drops the timer of an earlier seek, which would otherwise raise the flag too soon for this
    // one.
    this.end();
    this.#seek = { target, startedMs: performance.now(), landed: null };
    this.#timer = setTimeout(() => {
      this.#isBuffering = true;
      this.#onBuffering();
    }, quietMs);
  }

  follow({ state, position }: VlcPlaybackValue): void {
    const seek = this.#seek;
    if (!seek) return;
    // Only the first position near the target is kept. If it were renewed each time, the film
    // could never get 500 ms ahead of it. With target 60000 and a landing at 58600, the seek is
    // over from 59100 on.
    if (position >= seek.target - nearMs) seek.landed ??= position;
    const hasMovedOn = seek.landed !== null && position >= seek.landed + movedOnMs;
    const isLate = performance.now() - seek.startedMs > longestMs;
    if (hasMovedOn || isLate || restingStates.includes(state)) this.end();
  }

  end(): void {
    clearTimeout(this.#timer);
    this.#seek = null;
    this.#isBuffering = false;
  }
}
