/*
 * Pauses and resumes the film as the application or the player's view comes and goes.
 * `resumeWhenPossible` carries the wish to play from the interruption to the return.
 */
import type { LifecycleState } from "../../../platform/lifecycle.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { setCastMode } from "./cast_mode.ts";
import { persistPlaybackProgress } from "./keep_progress.ts";
import { play, playsInBackground } from "./transport.ts";

export async function onAppLifecycleChanged(state: ControllerState, next: LifecycleState): Promise<void> {
  if (next !== "resumed") void persistPlaybackProgress(state, true);
  // The state stays "resumed" here, so `play` goes on working in the background.
  if (next !== "resumed" && playsInBackground(state)) return;
  // Has to come before `play`, which does nothing while the state isn't "resumed".
  state.lifecycleState = next;
  if (next === "resumed" && state.resumeWhenPossible && state.isPlayerVisible) await play(state);
  if (next === "paused") await interrupt(state);
}

/** `visibleFraction`: 0 to 1, of the player's view. */
export async function onPlayerVisibilityChanged(state: ControllerState, visibleFraction: number): Promise<void> {
  state.isPlayerVisible = visibleFraction > 0;
  if (state.isDisposed) return;
  state.postEvent("changedPlayerVisibility");
  if (state.castModeEnabled) setCastMode(state, false);
  if (playsInBackground(state)) return;
  if (!state.isPlayerVisible) return interrupt(state);
  const resumes = state.resumeWhenPossible;
  state.resumeWhenPossible = null;
  if (resumes) await play(state);
}

/** Playback is still wanted. */
async function pauseForLifecycle(state: ControllerState): Promise<void> {
  const videoController = state.videoController.peek();
  if (!videoController) return;
  await videoController.pause();
  state.postEvent("pause");
}

async function interrupt(state: ControllerState): Promise<void> {
  // The first answer is kept: a film that played is hidden, then the application pauses. By then
  // it no longer plays, but true remains.
  state.resumeWhenPossible ??= state.videoController.peek()?.value.peek().isPlaying ?? false;
  await pauseForLifecycle(state);
}
