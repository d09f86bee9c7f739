/** Tells everybody who listens at the time. */
export class Broadcast<T> {
  readonly #listeners = new Set<(value: T) => void>();

  /** Until the answered function is called. */
  listen(listener: (value: T) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  post(value: T): void {
    for (const listener of [...this.#listeners]) listener(value);
  }

  close(): void {
    this.#listeners.clear();
  }
}
