import type { VlcPlaybackValue } from "./vlc_value.ts";

const stillMs = 1500;
const secondLookMs = 1600;
const almostFull = 0.99;
const smallestStepMs = 50;

/** Tells when the film waits for data. The engine also says so while the picture moves. */
export class BufferingWatch {
  readonly #tell: (on: boolean) => void;
  #isOn = false;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #position = 0;
  #movedAtMs = Number.NEGATIVE_INFINITY;
  #state: VlcPlaybackValue["state"] = "idle";

  constructor(tell: (on: boolean) => void) {
    this.#tell = tell;
  }

  /** True: the film has moved on since the last call. */
  followPosition(position: number): boolean {
    if (position <= this.#position + smallestStepMs) return false;
    this.#position = position;
    this.#movedAtMs = performance.now();
    return true;
  }

  /** The film goes on from another place. */
  moveTo(position: number): void {
    this.#position = position;
    this.#movedAtMs = Number.NEGATIVE_INFINITY;
  }

  follow({ state, bufferingProgress }: VlcPlaybackValue, isSeeking: boolean): void {
    clearTimeout(this.#timer);
    this.#state = state;
    const isWaiting = state === "buffering" && !isSeeking;
    const mayMove = isWaiting && (this.#isMoving || (bufferingProgress ?? 0) >= almostFull);
    this.show(isSeeking || state === "opening" || (isWaiting && !mayMove));
    if (!mayMove) return;
    this.#timer = setTimeout(() => {
      if (this.#state === "buffering" && !this.#isMoving) this.show(true);
    }, secondLookMs);
  }

  show(on: boolean): void {
    if (on === this.#isOn) return;
    this.#isOn = on;
    this.#tell(on);
  }

  end(): void {
    clearTimeout(this.#timer);
  }

  get #isMoving(): boolean {
    return performance.now() - this.#movedAtMs < stillMs;
  }
}
