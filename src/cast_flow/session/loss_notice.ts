import { type CastSessionState, isSessionConnected } from "../../cast/models/cast_session_state.ts";
import type { SnackBarHandle } from "../../ui_kit/index.ts";

/** A question that a receiver misses is no loss. */
const shortestMs = 3000;

/** Offers what the receiver played to this device as soon as the receiver is out of reach, once for each loss. */
export class LossNotice {
  readonly #offer: (positionMs: number) => SnackBarHandle | null;
  #position = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #shown: SnackBarHandle | null = null;

  /** `offer` answers null when there is nothing to go on with. */
  constructor(offer: (positionMs: number) => SnackBarHandle | null) {
    this.#offer = offer;
  }

  note(state: CastSessionState): void {
    const { connection, media, position } = state;
    if (media && isSessionConnected(state)) this.#position = position;
    if (connection === "suspended" || connection === "reconnecting") {
      this.#timer ??= setTimeout(() => this.#show(), shortestMs);
      return;
    }
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (connection === "connected") this.#shown?.close();
    if (connection === "connected" || connection === "connecting") this.#shown = null;
  }

  /** The receiver is gone for good. */
  end(): void {
    if (!this.#shown) this.#show();
  }

  #show(): void {
    this.#shown = this.#offer(this.#position);
  }
}
