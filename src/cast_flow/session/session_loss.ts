import { type CastSessionState, isSessionConnected } from "../../cast/models/cast_session_state.ts";

/**
 * What to do when the receiver is gone. "keepPreparing": the film reaches it again once it is ready; "undecided": the next
 * state tells the reason.
 */
type CastSessionLoss = "keepPreparing" | "stop" | "undecided";

/** Tells a receiver that broke off from one that the user left, which ends what was being prepared. */
export class SessionLossJudge {
  #isAwaitingReason = false;

  /** Null when nothing is lost. */
  decide(state: CastSessionState, wasConnected: boolean, isPreparing: boolean): CastSessionLoss | null {
    const wasAwaiting = this.#isAwaitingReason;
    this.#isAwaitingReason = false;
    if (isSessionConnected(state) || !(wasConnected || wasAwaiting)) return null;
    if (!isPreparing) return wasConnected ? "stop" : null;
    switch (state.connection) {
      case "failed":
        return "keepPreparing";
      case "disconnecting":
        this.#isAwaitingReason = true;
        return "undecided";
      case "disconnected":
        return "stop";
      default:
        return wasConnected ? "keepPreparing" : null;
    }
  }
}
