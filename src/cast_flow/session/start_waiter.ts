import { CastFailure } from "../../cast/models/cast_failure.ts";
import type { CastSessionState } from "../../cast/models/cast_session_state.ts";
import { pick } from "../../ui_kit/index.ts";

const startLimitMs = 24_000;
/** From the first report that the receiver is fetching the film. */
const bufferingLimitMs = 36_000;

/** The receiver plays, or shows the first picture of, what it was given. */
export function hasStarted({ playback, position }: CastSessionState): boolean {
  return playback === "playing" || playback === "paused" || (playback === "buffering" && position > 0);
}

/** Waits until the receiver plays one load. */
export class StartWaiter {
  readonly #mediaId: string;
  readonly #tooLateText: string;
  readonly #outcome = Promise.withResolvers<void>();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isHandedOver = false;
  #isBuffering = false;

  constructor(mediaId: string, tooLateText = sourceTooLateText()) {
    this.#mediaId = mediaId;
    this.#tooLateText = tooLateText;
    this.#outcome.promise.catch(() => {});
  }

  /** Fails with the reason when the receiver doesn't play it. */
  get started(): Promise<void> {
    return this.#outcome.promise;
  }

  /** The receiver has the load: only from now on its time runs, and its reports are about this film. */
  handOver(): void {
    if (this.#isHandedOver) return;
    this.#isHandedOver = true;
    this.#limit(startLimitMs);
  }

  note(state: CastSessionState): void {
    const isMeant = !state.media || state.media.mediaId === this.#mediaId;
    if (!isMeant) return;
    if (state.playback === "loading" && state.media) this.handOver();
    if (!this.#isHandedOver) return;
    if (hasStarted(state)) this.end();
    else if (state.playback === "failed" || state.playback === "ended") this.fail(state.failure ?? rejected());
    else if (state.playback === "buffering" && !this.#isBuffering) {
      this.#isBuffering = true;
      this.#limit(bufferingLimitMs);
    }
  }

  failTooLate(): void {
    this.fail(new CastFailure("timeout", this.#tooLateText, { retryable: true }));
  }

  fail(reason: unknown): void {
    clearTimeout(this.#timer);
    this.#outcome.reject(reason);
  }

  /** It has started, or nobody waits for it any more. */
  end(): void {
    clearTimeout(this.#timer);
    this.#outcome.resolve();
  }

  #limit(ms: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.failTooLate(), ms);
  }
}

function sourceTooLateText(): string {
  return pick(
    "El receptor no comenzó a reproducir esta fuente a tiempo.",
    "The receiver did not start playing this source in time.",
  );
}

function rejected(): CastFailure {
  const text = pick("El receptor rechazó esta fuente.", "The receiver rejected this source.");
  return new CastFailure("loadFailed", text, { retryable: true });
}
