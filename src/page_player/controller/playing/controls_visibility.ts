import type { ControllerState } from "../state/controller_state.ts";

export function setControlsEnabled(state: ControllerState, isEnabled: boolean): void {
  if (!isEnabled) state.controlsVisibility.post(false);
  state.controlsEnabled.value = isEnabled;
}

/** An open panel keeps the controls in view. */
export function beginControlsHold(state: ControllerState): void {
  if (state.isDisposed) return;
  state.controlsHoldCount++;
  showControls(state);
}

/** With the last panel, the time starts again after which they hide. */
export function endControlsHold(state: ControllerState): void {
  if (state.controlsHoldCount === 0) return;
  state.controlsHoldCount--;
  if (state.controlsHoldCount === 0 && !state.isDisposed) showControls(state);
}

function showControls(state: ControllerState): void {
  state.controlsVisibility.post(true);
  state.postEvent("controlsVisible");
}

/** While something lies over the player. */
export async function holdControlsDuring<T>(state: ControllerState, action: () => Promise<T>): Promise<T> {
  beginControlsHold(state);
  try {
    return await action();
  } finally {
    endControlsHold(state);
  }
}
