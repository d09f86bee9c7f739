import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";

/** Of two reports that lie further apart, nobody knows what was watched between them. */
const longestGapMs = 3000;
/** A report so near to the end doesn't mean that the viewer went back. */
const endMs = 5000;
/** Whoever watches a shorter video for so long means it. */
const meantMs = 5 * 60_000;

/** Milliseconds. */
export type KeepPlace = (positionMs: number, durationMs: number) => Promise<unknown>;

/**
 * Where a title is, from what some player tells of one of its sources. One that is shorter than the place where it should
 * have begun is another video, such as a clip or a notice: the title stays where it was.
 */
export class WatchedPlace {
  readonly #startMs: number;
  readonly #keep: KeepPlace;
  #reachedMs: number;
  #lengthMs = 0;
  #isAtEnd = false;
  #playedMs = 0;
  #reportedAt = Number.NEGATIVE_INFINITY;
  #savedMs: number | null = null;

  constructor(startMs: number, keep: KeepPlace) {
    this.#startMs = startMs;
    this.#keep = keep;
    this.#reachedMs = startMs;
  }

  get isOtherVideo(): boolean {
    return this.#lengthMs > 0 && this.#lengthMs < this.#startMs && this.#playedMs < meantMs;
  }

  get positionMs(): number {
    return this.isOtherVideo ? this.#startMs : this.#reachedMs;
  }

  /** 0 while it isn't known, and for a live stream. */
  get durationMs(): number {
    return this.isOtherVideo ? 0 : this.#lengthMs;
  }

  get hasEnded(): boolean {
    return this.#isAtEnd && !this.isOtherVideo;
  }

  /** How long the source was really watched. */
  get playedMs(): number {
    return this.#playedMs;
  }

  moveTo(positionMs: number, durationMs: number): void {
    const now = Date.now();
    const elapsed = now - this.#reportedAt;
    if (positionMs > this.#reachedMs && elapsed <= longestGapMs) this.#playedMs += elapsed;
    this.#reportedAt = now;
    if (durationMs <= 0) return;
    this.#reachedMs = positionMs;
    this.#lengthMs = durationMs;
    if (positionMs < durationMs - endMs) this.#isAtEnd = false;
  }

  end(): void {
    this.#isAtEnd = true;
    void this.save();
  }

  /** Nothing for a source without a length, such as a live stream. Ends when it is stored. */
  async save(): Promise<void> {
    const { durationMs } = this;
    const position = this.hasEnded ? durationMs : Math.min(this.positionMs, durationMs);
    // While it stands still here, the viewer may have gone on elsewhere
    if (durationMs < 1000 || position === this.#savedMs) return;
    this.#savedMs = position;
    await this.#keep(position, durationMs).catch((error) => log(`Place not kept: ${errorText(error)}`));
  }
}

/** `progressId`: null when nothing is to be kept. */
export function placeOfTitle(progressId: string | null): KeepPlace {
  return async (positionMs, durationMs) => {
    if (progressId === null) return;
    const [seconds, duration] = [Math.floor(positionMs / 1000), Math.floor(durationMs / 1000)];
    await find("persistentBox").saveProgress(progressId, seconds, seconds / duration);
  };
}
