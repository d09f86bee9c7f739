import { type ReadonlySignal, signal } from "@preact/signals";
import type { TimeRange } from "../../engines/video_event.ts";
import { freshVideoValue, type VideoValue } from "../../engines/video_value.ts";

const tickMs = 500;
const longestHoldMs = 4000;
/** The next engine may begin a little before the place that was left. */
const toleranceMs = 1500;
/** So near to the start, any position will do. */
const startMs = 1000;
const smallestGapMs = 250;

interface Hold {
  readonly position: number;
  readonly isPlaying: boolean;
  readonly speed: number;
  readonly since: number;
}

/** The value that controls show. While the engine changes it is held, and moves on as the film would. */
export class DisplayValue {
  readonly #value = signal<VideoValue>(freshVideoValue);
  #hold: Hold | null = null;
  #ticker: ReturnType<typeof setInterval> | undefined;

  get value(): ReadonlySignal<VideoValue> {
    return this.#value;
  }

  /** Until the next engine has come as far, fails, or four seconds have passed. */
  hold(left: Partial<VideoValue>): void {
    const shown = this.#value.peek();
    const speed = left.speed && left.speed > 0 ? left.speed : 1;
    const { position = shown.position, isPlaying = false, duration = shown.duration, size = shown.size } = left;
    this.#hold = { position, isPlaying, speed, since: Date.now() };
    this.#value.value = {
      ...shown,
      ...left,
      duration: duration ?? shown.duration,
      size: size ?? shown.size,
      position,
      isPlaying,
      speed,
      isBuffering: false,
      errorDescription: null,
    };
    this.#ticker ??= setInterval(() => this.#tick(), tickMs);
  }

  publish(next: VideoValue): void {
    const hold = this.#hold;
    if (!hold || next.errorDescription !== null || endsHold(hold, next)) {
      this.release();
      this.#value.value = next;
      return;
    }
    const shown = this.#value.peek();
    const duration = next.duration ?? shown.duration;
    const position = Math.max(projectedPosition(hold), next.position);
    this.#value.value = {
      ...shown,
      duration,
      size: next.size ?? shown.size,
      absolutePosition: next.absolutePosition ?? shown.absolutePosition,
      position: Math.min(position, duration || Infinity),
      buffered: mergeRanges([...shown.buffered, ...next.buffered], duration || Infinity),
      subtitleTexts: next.subtitleTexts,
      subtitleImages: next.subtitleImages,
    };
  }

  /** What is shown stays until the next value. */
  release(): void {
    this.#hold = null;
    clearInterval(this.#ticker);
    this.#ticker = undefined;
  }

  #tick(): void {
    const hold = this.#hold;
    if (!hold || Date.now() - hold.since >= longestHoldMs) this.release();
    else if (hold.isPlaying) this.#value.value = { ...this.#value.peek(), position: projectedPosition(hold) };
  }
}

function projectedPosition({ position, isPlaying, speed, since }: Hold): number {
  return isPlaying ? position + (Date.now() - since) * speed : position;
}

function endsHold(hold: Hold, next: VideoValue): boolean {
  if (next.duration === null) return false;
  const isThere = hold.position <= startMs || next.position >= hold.position - toleranceMs;
  return Date.now() - hold.since >= longestHoldMs || (isThere && (!hold.isPlaying || next.isPlaying));
}

/** In order, within the film, and joined where next to nothing is missing between them. */
function mergeRanges(ranges: readonly TimeRange[], filmEnd: number): TimeRange[] {
  const merged: TimeRange[] = [];
  const within = (time: number) => Math.max(0, Math.min(time, filmEnd));
  const ordered = ranges
    .map(({ start, end }) => ({ start: within(start), end: within(end) }))
    .filter(({ start, end }) => start < end)
    .sort((a, b) => a.start - b.start);
  for (const range of ordered) {
    const last = merged.at(-1);
    if (!last || range.start > last.end + smallestGapMs) merged.push(range);
    else merged[merged.length - 1] = { start: last.start, end: Math.max(last.end, range.end) };
  }
  return merged;
}
