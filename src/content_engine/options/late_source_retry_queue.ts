/** The options that only the probe rejected: they are tried after all others, once each. */
export class LateSourceRetryQueue {
  readonly #rejected = new Set<number>();
  /** What is left of them once the others have failed. */
  #remaining: number[] | null = null;

  /** They are tried without a probe now. */
  get isDraining(): boolean {
    return this.#remaining !== null;
  }

  resetQueue(): void {
    this.#rejected.clear();
    this.#remaining = null;
  }

  markRejected(index: number): void {
    if (!this.#remaining) this.#rejected.add(index);
  }

  /** For when all others have failed and no more can come. Null: nothing is left. */
  nextLateOption(): number | null {
    if (this.#rejected.size === 0) return null;
    this.#remaining ??= [...this.#rejected].sort((a, b) => a - b);
    return this.#remaining.shift() ?? null;
  }
}
