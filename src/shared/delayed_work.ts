interface Delay {
  /** After the last change. */
  readonly quietMs: number;
  /** After the first one, when they never end. */
  readonly longestMs: number;
}

/** Work that many changes ask for and that is done once for all of them. */
export class DelayedWork {
  readonly #work: () => unknown;
  readonly #delay: Delay;
  #timer: ReturnType<typeof setTimeout> | null = null;
  #latestMs = 0;

  constructor(work: () => unknown, delay: Delay) {
    this.#work = work;
    this.#delay = delay;
  }

  soon(): void {
    const now = Date.now();
    if (this.#timer) clearTimeout(this.#timer);
    else this.#latestMs = now + this.#delay.longestMs;
    this.#timer = setTimeout(() => this.now(), Math.min(this.#delay.quietMs, this.#latestMs - now));
  }

  /** Stands for what was to come. */
  now(): void {
    this.cancel();
    this.#work();
  }

  cancel(): void {
    if (this.#timer) clearTimeout(this.#timer);
    this.#timer = null;
  }
}
