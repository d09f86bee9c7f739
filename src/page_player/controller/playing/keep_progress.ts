/*
 * Saves where a film was left, so that it can be resumed later; a failed save is only logged.
 */
import { savePlaybackProgress } from "../../../player_kit/memory/playback_progress.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { ControllerState } from "../state/controller_state.ts";

const saveEveryMs = 5000;

/** Where the film is left, at most every five seconds unless forced. */
export async function persistPlaybackProgress(state: ControllerState, force = false): Promise<void> {
  const source = state.dataSource.peek();
  const { position = 0, duration = null } = state.videoController.peek()?.value.peek() ?? {};
  // Position 0 isn't saved, or a film that has just opened would overwrite its remembered place.
  if (!state.configuration.restoreProgress || !source || source.liveStream || !duration || position <= 0) return;
  const now = Date.now();
  if (!force && now - state.lastProgressSaveMs < saveEveryMs) return;
  // Set before the wait, so that calls during a slow save don't start another.
  state.lastProgressSaveMs = now;
  try {
    await savePlaybackProgress(source, position, duration);
  } catch (error) {
    log(`Unable to persist playback progress: ${errorText(error)}`);
  }
}
