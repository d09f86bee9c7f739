import type { ControllerState } from "../../page_player/controller/state/controller_state.ts";
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import { progressKey } from "./memory_key.ts";
import { readRecord, writeRecord } from "./stored_records.ts";

/** Milliseconds. */
export interface SavedPlaybackProgress {
  readonly position: number;
  readonly duration: number;
}

const saveEveryMs = 5000;
/** Whoever leaves so near to the end has seen the film. */
const endMs = 15_000;

/** Where the film is left, at most every five seconds unless forced. */
export async function persistPlaybackProgress(state: ControllerState, force = false): Promise<void> {
  const source = state.dataSource.peek();
  const { position = 0, duration = null } = state.videoController.peek()?.value.peek() ?? {};
  if (!state.configuration.restoreProgress || !source || source.liveStream || !duration || position <= 0) return;
  const now = Date.now();
  if (!force && now - state.lastProgressSaveMs < saveEveryMs) return;
  state.lastProgressSaveMs = now;
  try {
    await savePlaybackProgress(source, position, duration);
  } catch (error) {
    log(`Unable to persist playback progress: ${errorText(error)}`);
  }
}

/** Milliseconds. What was watched to the end begins anew next time. */
export async function savePlaybackProgress(
  source: TarvixDataSource,
  position: number,
  duration: number,
): Promise<void> {
  const key = progressKey(source);
  if (key === null || !(position > 0 && duration > 0)) return;
  if (position >= duration - endMs) return platform().preferences.remove(key);
  await writeRecord(key, { positionMs: Math.trunc(position), durationMs: Math.trunc(duration) });
}

export async function loadPlaybackProgress(source: TarvixDataSource): Promise<SavedPlaybackProgress | null> {
  const { positionMs: position, durationMs: duration } = (await readRecord(progressKey(source))) ?? {};
  if (typeof position !== "number" || typeof duration !== "number") return null;
  return position > 0 && position < duration - endMs ? { position, duration } : null;
}

export async function forgetPlaybackProgress(source: TarvixDataSource): Promise<void> {
  const key = progressKey(source);
  if (key !== null) await platform().preferences.remove(key);
}
