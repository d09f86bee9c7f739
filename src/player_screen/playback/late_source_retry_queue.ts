/** The options that only the probe rejected: they are tried after all others, once each. */
export class LateSourceRetryQueue {
  readonly #rejected = new Set<number>();
  #key = "";
  /** What is left of them once the others have failed. */
  #remaining: number[] | null = null;

  /** They are tried without a probe now. */
  get isDraining(): boolean {
    return this.#remaining !== null;
  }

  /** Another key stands for other options. */
  bindTo(key: string): void {
    if (key === this.#key) return;
    this.#key = key;
    this.resetQueue();
  }

  resetQueue(): void {
    this.#rejected.clear();
    this.#remaining = null;
  }

  markRejected(index: number): void {
    if (!this.#remaining) this.#rejected.add(index);
  }

  /** Null: the order of the options holds, or nothing is left. */
  nextLateOption(failedIndex: number, count: number): number | null {
    const isLast = failedIndex + 1 >= count && this.#rejected.size > 0;
    if (isLast) this.#remaining ??= [...this.#rejected].sort((a, b) => a - b);
    return this.#remaining?.shift() ?? null;
  }
}
