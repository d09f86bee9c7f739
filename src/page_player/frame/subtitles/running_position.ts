import type { FilmTime } from "../../../shared/subtitles/subtitle_clock.ts";
import { freshVideoValue, type VideoValue } from "../../engines/video_value.ts";

/** By then the engine has told the position again, or stands still. */
const longestGapMs = 1000;
/** A report this much behind is late; a line that has just gone must not come back for it. */
const lateReportMs = 60;

/** Where a film is at every moment; its engine tells that only twice a second. */
export class RunningPosition {
  #value = freshVideoValue;
  /** As it was known last, and when that was. */
  #known = { positionMs: 0, atMs: 0 };

  follow(value: VideoValue): void {
    const expected = this.now().positionMs;
    const { position } = value;
    const isNew = position !== this.#value.position;
    const hasChangedPace = speedOf(value) !== speedOf(this.#value);
    this.#value = value;
    if (!isNew && !hasChangedPace) return;
    const isLate = position < expected && expected - position < lateReportMs;
    this.#known = { positionMs: isNew && !isLate ? position : expected, atMs: performance.now() };
  }

  now(): FilmTime {
    const speed = speedOf(this.#value);
    const elapsed = Math.min(performance.now() - this.#known.atMs, longestGapMs);
    return { positionMs: this.#known.positionMs + elapsed * speed, speed };
  }
}

function speedOf({ isPlaying, isBuffering, speed }: VideoValue): number {
  return isPlaying && !isBuffering ? speed : 0;
}
