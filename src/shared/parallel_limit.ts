/** Runs at most `most` tasks at once; the others wait in the order of their arrival. */
export class ParallelLimit {
  readonly #most: number;
  readonly #waiting: (() => void)[] = [];
  #running = 0;

  constructor(most: number) {
    this.#most = most;
  }

  get idle(): boolean {
    return this.#running === 0;
  }

  async run<T>(task: () => Promise<T>): Promise<T> {
    if (this.#running < this.#most) this.#running++;
    // Whoever ends hands over its place.
    else await new Promise<void>((resolve) => this.#waiting.push(resolve));
    try {
      return await task();
    } finally {
      const next = this.#waiting.shift();
      if (next) next();
      else this.#running--;
    }
  }
}

/** A limit of its own for each key. */
export class ParallelLimits {
  readonly #most: number;
  readonly #limits = new Map<string, ParallelLimit>();

  constructor(most: number) {
    this.#most = most;
  }

  async run<T>(key: string, task: () => Promise<T>): Promise<T> {
    const limit = this.#limits.get(key) ?? new ParallelLimit(this.#most);
    this.#limits.set(key, limit);
    try {
      return await limit.run(task);
    } finally {
      if (limit.idle) this.#limits.delete(key);
    }
  }
}
