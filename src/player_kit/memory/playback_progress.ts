/*
 * Stores how far a source was watched and gives it back for resuming. Saving and loading apply the
 * same limits, so a position at the start or near the end never comes back. Sources without a key
 * are passed over in silence.
 */
import { platform } from "../../platform/index.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import { progressKey } from "./memory_key.ts";
import { readRecord, writeRecord } from "./stored_records.ts";

/** Milliseconds. */
export interface SavedPlaybackProgress {
  readonly position: number;
  readonly duration: number;
}

/** Whoever leaves so near to the end has seen the film. */
const endMs = 15_000;

/** Milliseconds. What was watched to the end begins anew next time. */
export async function savePlaybackProgress(
  source: RememberedSource,
  position: number,
  duration: number,
): Promise<void> {
  const key = progressKey(source);
  // Written as a negation so that NaN, which fails each comparison, is turned away too. An earlier
  // record stays as it was.
  if (key === null || !(position > 0 && duration > 0)) return;
  // Of 100,000 the end begins at 85,000. A medium of 15 seconds or less is all end, so it keeps no
  // record.
  if (position >= duration - endMs) return platform().preferences.remove(key);
  await writeRecord(key, { positionMs: Math.trunc(position), durationMs: Math.trunc(duration) });
}

export async function loadPlaybackProgress(source: RememberedSource): Promise<SavedPlaybackProgress | null> {
  const { positionMs: position, durationMs: duration } = (await readRecord(progressKey(source))) ?? {};
  if (typeof position !== "number" || typeof duration !== "number") return null;
  // A position of 0.4 passes the check when saving but is stored as 0, and gives null here.
  return position > 0 && position < duration - endMs ? { position, duration } : null;
}

export async function forgetPlaybackProgress(source: RememberedSource): Promise<void> {
  const key = progressKey(source);
  if (key !== null) await platform().preferences.remove(key);
}
