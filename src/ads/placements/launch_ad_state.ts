const longAwayMs = 30 * 60_000;

/** The time after a start, or after a long absence, in which an ad may show by itself. */
export class LaunchAdState {
  #isOn = false;
  #waitMs = 8000;
  #startedAt = Date.now();
  #isDone = false;
  #backgroundedAt: number | null = null;

  configure(isOn: boolean, waitMs: number): void {
    this.#isOn = isOn;
    this.#waitMs = waitMs;
  }

  get isDue(): boolean {
    return this.#isOn && !this.#isDone && Date.now() - this.#startedAt <= this.#waitMs;
  }

  /** Whether none has shown since. */
  allowsShow(lastShownAt: number | null): boolean {
    return this.isDue && (lastShownAt === null || lastShownAt < this.#startedAt);
  }

  finish(): void {
    this.#isDone = true;
  }

  rememberBackgrounded(): void {
    this.#backgroundedAt ??= Date.now();
  }

  /** Answers whether the user was away for long enough to begin anew. */
  rearmAfterBackground(): boolean {
    const since = this.#backgroundedAt;
    this.#backgroundedAt = null;
    if (since === null || Date.now() - since < longAwayMs) return false;
    this.#startedAt = Date.now();
    this.#isDone = false;
    return true;
  }
}
