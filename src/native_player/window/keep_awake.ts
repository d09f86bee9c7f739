/*
 * Holds a screen wakelock while a signal says that something plays, until abort.
 */
import { effect, type ReadonlySignal } from "@preact/signals";
import { createWakelock } from "../../browser_platform/window_controls.ts";

const setWakelock = createWakelock();

/** The screen stays on while the film plays. */
export function keepAwake(isPlaying: ReadonlySignal<boolean>, signal: AbortSignal): void {
  const stop = effect(() => void setWakelock(isPlaying.value));
  signal.addEventListener("abort", () => {
    // Ended first, so that no later change asks for the lock again.
    stop();
    void setWakelock(false);
  });
}
