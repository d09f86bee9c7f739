import { type Sample, writeFragment } from "../fragment.ts";
import type { EmitSegment } from "./track_output.ts";

export type CutterOptions = {
  boundariesMs: readonly number[];
  timescale: number;
  /** Samples before this segment are left out. */
  firstSegment: number;
  /** How much earlier than a boundary its first key frame may come, since containers round their times. */
  toleranceMs: number;
  emit: EmitSegment;
};

/** Number of the segment that a time lies in; times outside belong to the first or the last one. */
export function segmentAt(boundariesMs: readonly number[], timeMs: number): number {
  let low = 0;
  let high = boundariesMs.length - 2;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (boundariesMs[middle]! <= timeMs) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Gathers the samples of a track, in the order of decoding, into segments that each begin with a key frame. */
export class SegmentCutter {
  readonly #options: CutterOptions;
  #samples: Sample[] = [];
  #next: number;

  constructor(options: CutterOptions) {
    this.#options = options;
    this.#next = options.firstSegment;
  }

  get next(): number {
    return this.#next;
  }

  add(sample: Sample): void {
    const { boundariesMs, timescale, toleranceMs } = this.#options;
    if (sample.key) {
      const segment = segmentAt(boundariesMs, (sample.time * 1000) / timescale + toleranceMs);
      if (segment < this.#next && this.#samples.length === 0) return;
      this.#finishUpTo(segment);
    } else if (this.#samples.length === 0) return;
    if (sample.time >= 0) this.#samples.push(sample);
  }

  /** Finishes the segments that end before a time. */
  passed(timeMs: number): void {
    const { boundariesMs } = this.#options;
    let segment = this.#next;
    while (segment < boundariesMs.length - 2 && boundariesMs[segment + 1]! < timeMs) segment++;
    this.#finishUpTo(segment);
  }

  /** The last sample has come. */
  finish(): void {
    if (this.#samples.length > 0) this.#finishUpTo(this.#next + 1);
  }

  #finishUpTo(segment: number): void {
    while (this.#next < segment) {
      const samples = this.#samples;
      this.#samples = [];
      this.#options.emit(this.#next++, writeFragment(samples));
    }
  }
}
