import type { TarvixEngine } from "../../player_kit/settings/engine_preference.ts";

const checkMs = 500;
/** However much the player reports, it isn't waited for longer than so many times the limit. */
const mostExtension = 3;
const seekMs = 8000;

/** How long a source may take to start, in milliseconds. `engine`: null for the full-screen player. */
export function startTimeoutFor(engine: TarvixEngine | null, hasFallback: boolean, seeks: boolean): number {
  const isSlow = engine === "vlc" || engine === "mediaKit";
  const limit = hasFallback ? (isSlow ? 18_000 : 12_000) : isSlow || engine === null ? 30_000 : 20_000;
  return limit + (seeks ? seekMs : 0);
}

/** Waits for a start, longer as long as the player gets on. */
export class StartDeadline {
  readonly #timer: ReturnType<typeof setInterval>;
  #activeAt = Date.now();

  constructor(limitMs: number, onExpired: () => void) {
    const startedAt = this.#activeAt;
    this.#timer = setInterval(() => {
      const now = Date.now();
      if (now - this.#activeAt < limitMs && now - startedAt < limitMs * mostExtension) return;
      this.stop();
      onExpired();
    }, checkMs);
  }

  noteProgress(): void {
    this.#activeAt = Date.now();
  }

  stop(): void {
    clearInterval(this.#timer);
  }
}
