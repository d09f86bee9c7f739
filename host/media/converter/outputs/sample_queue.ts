import type { Run, Sample } from "../fragment.ts";

/**
 * Gathers the samples of a track, which come in the order of decoding, and gives them in runs that nothing is missing
 * in: frames that show before others may come after them.
 */
export class SampleQueue {
  /** Each begins with a frame that shows later than all before it. */
  #groups: Sample[][] = [];
  #latest: Sample | null = null;

  add(sample: Sample): void {
    if (this.#latest === null || sample.time > this.#latest.time) {
      this.#groups.push([]);
      this.#latest = sample;
    }
    this.#groups.at(-1)!.push(sample);
  }

  /** Up to where everything has come; null when nothing can be taken. */
  get readyTo(): number | null {
    // The last group is still growing, and the one before tells when its first frame shows
    const next = this.#groups.length > 2 ? this.#groups.at(-2)! : null;
    return next && Math.min(...next.map(({ time }) => time));
  }

  take(): Omit<Run, "track"> | null {
    const end = this.readyTo;
    return end === null ? null : { samples: this.#groups.splice(0, this.#groups.length - 2).flat(), end };
  }

  /** What comes before the last key frame up to a time. Without one, all that can be taken. */
  takeToKey(time: number): Omit<Run, "track"> | null {
    const at = this.#groups.findLastIndex(
      ([first], index) => index > 0 && index < this.#groups.length - 1 && first!.key && first!.time <= time,
    );
    if (at < 0) return this.take();
    const end = Math.min(...this.#groups[at]!.map((sample) => sample.time));
    return { samples: this.#groups.splice(0, at).flat(), end };
  }

  /** No sample will follow. */
  takeAll(): Omit<Run, "track"> | null {
    const latest = this.#latest;
    if (latest === null || this.#groups.length === 0) return null;
    return { samples: this.#groups.splice(0).flat(), end: latest.time + latest.duration };
  }
}
