import type { DownloadWait } from "../../src/shared/downloads/download_wait.ts";

/** Whether downloads may use the line, as `FilmsFirst` says. */
export class DownloadTurns {
  readonly #listeners = new Set<() => void>();
  #waitsFor: DownloadWait | null = null;
  #freeSince = 0;

  /** Null: they may. */
  get waitsFor(): DownloadWait | null {
    return this.#waitsFor;
  }

  set waitsFor(reason: DownloadWait | null) {
    if (reason === this.#waitsFor) return;
    this.#waitsFor = reason;
    if (reason === null) this.#freeSince = performance.now();
    for (const listener of [...this.#listeners]) listener();
  }

  /** When they last had to wait, by `performance.now()`. */
  get freeSince(): number {
    return this.#freeSince;
  }

  /** Until the answered function is called. */
  onChange(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Ends when downloads may use the line. */
  async free(): Promise<void> {
    while (this.#waitsFor !== null) {
      await new Promise<void>((resolve) => {
        const stop = this.onChange(() => {
          stop();
          resolve();
        });
      });
    }
  }
}
