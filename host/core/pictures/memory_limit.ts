interface Waiting {
  readonly bytes: number;
  go(): void;
}

/** Memory that many share, in the order in which they ask for it. None may ask for more than there is. */
export class MemoryLimit {
  readonly #waiting = new Set<Waiting>();
  #free: number;

  constructor(bytes: number) {
    this.#free = bytes;
  }

  /** Ends when there is room, which must be given back. Fails with the signal's reason. */
  async take(bytes: number, signal: AbortSignal): Promise<void> {
    signal.throwIfAborted();
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const waiting = { bytes, go: resolve };
    const leave = () => {
      this.#waiting.delete(waiting);
      reject(signal.reason);
      this.#next();
    };
    signal.addEventListener("abort", leave);
    this.#waiting.add(waiting);
    this.#next();
    await promise.finally(() => signal.removeEventListener("abort", leave));
  }

  giveBack(bytes: number): void {
    this.#free += bytes;
    this.#next();
  }

  #next(): void {
    for (const waiting of this.#waiting) {
      if (waiting.bytes > this.#free) return;
      this.#free -= waiting.bytes;
      this.#waiting.delete(waiting);
      waiting.go();
    }
  }
}
