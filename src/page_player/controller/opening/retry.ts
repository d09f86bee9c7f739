/*
 * Opens the current source once more in the same player, without a new generation. It fills the
 * start field from the present place and clears the last error, then goes the usual way through
 * loading and restoring the selections.
 */
import type { ControllerState } from "../state/controller_state.ts";
import { openCurrentSource } from "./loading.ts";
import { restoreSelections } from "./selections.ts";

/** Loads the source again, and goes on where it broke off. */
export async function retryCurrentSource(state: ControllerState): Promise<void> {
  const source = state.dataSource.peek();
  // A second call during a running retry has no effect.
  if (state.isRetrying || !source) return;
  state.isRetrying = true;
  try {
    const videoController = state.requireVideoController();
    const { isPlaying, speed } = videoController.value.peek();
    const { position, duration } = state.place;
    // One that was never open still begins where it should have
    const intended = state.start;
    // The present position comes first, the intended one second: with none known and 60000
    // intended, it begins at 60000.
    state.start = {
      position: position ?? intended?.position ?? null,
      duration: duration ?? intended?.duration ?? null,
      plays: intended?.plays || state.hasPlayed.peek() || isPlaying,
      speed: intended?.speed ?? speed,
    };
    state.initializedPosted.value = false;
    state.lastErrorKey = null;
    state.lastErrorValue.value = null;
    videoController.report({ isBuffering: true, errorDescription: null });
    const generation = state.sourceGeneration;
    await openCurrentSource(state, source);
    // If a newer source came first, its selections are not this call's business.
    if (state.isCurrent(generation)) await restoreSelections(state, source);
  } finally {
    state.isRetrying = false;
  }
}
