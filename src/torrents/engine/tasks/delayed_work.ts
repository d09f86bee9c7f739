/** Work that many changes ask for and that is done once for all of them, soon after the first. */
export class DelayedWork {
  readonly #work: () => unknown;
  readonly #delayMs: number;
  #timer: ReturnType<typeof setTimeout> | null = null;

  constructor(work: () => unknown, delayMs: number) {
    this.#work = work;
    this.#delayMs = delayMs;
  }

  soon(): void {
    this.#timer ??= setTimeout(() => this.now(), this.#delayMs);
  }

  /** Stands for what was to come. */
  now(): void {
    if (this.#timer) clearTimeout(this.#timer);
    this.#timer = null;
    this.#work();
  }
}
