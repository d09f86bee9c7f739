export interface NextSignal<T> {
  readonly matches?: (message: T) => boolean;
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal;
}

/** No answer came in time. */
export class SignalTimeoutError extends Error {
  constructor(message: string) {
    super(message);
    this.name = "SignalTimeoutError";
  }
}

/**
 * The messages of one type. They are kept until somebody listens for the first time; from then on each goes to those
 * who listen at that moment, never within the call that brought it.
 */
export class SignalStream<T> {
  readonly #name: string;
  readonly #listeners = new Set<(message: T) => void>();
  #kept: T[] | null = [];

  constructor(name: string) {
    this.#name = name;
  }

  add(message: T): void {
    if (this.#kept) this.#kept.push(message);
    else queueMicrotask(() => this.#deliver(message));
  }

  #deliver(message: T): void {
    for (const listener of [...this.#listeners]) {
      if (this.#listeners.has(listener)) listener(message);
    }
  }

  /** Until the answered function is called. */
  listen(listener: (message: T) => void): () => void {
    // A function of its own, so that one listener may be there twice.
    const entry = (message: T) => listener(message);
    this.#listeners.add(entry);
    const kept = this.#kept;
    this.#kept = null;
    for (const message of kept ?? []) queueMicrotask(() => this.#deliver(message));
    return () => void this.#listeners.delete(entry);
  }

  /** The next message that matches. Ask before you send the request that it answers. */
  next({ matches, timeoutMs, signal }: NextSignal<T> = {}): Promise<T> {
    return new Promise((resolve, reject) => {
      const end = () => {
        stop();
        clearTimeout(timer);
        signal?.removeEventListener("abort", abort);
      };
      const abort = () => {
        end();
        reject(signal?.reason);
      };
      const stop = this.listen((message) => {
        if (matches && !matches(message)) return;
        end();
        resolve(message);
      });
      const timer =
        timeoutMs === undefined
          ? undefined
          : setTimeout(() => {
              end();
              reject(new SignalTimeoutError(`No ${this.#name} within ${timeoutMs} ms`));
            }, timeoutMs);
      if (signal?.aborted) abort();
      else signal?.addEventListener("abort", abort, { once: true });
    });
  }
}
