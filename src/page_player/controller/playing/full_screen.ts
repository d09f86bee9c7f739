/*
 * Switches full screen and picture in picture. Entering picture in picture remembers how the
 * player stood, and `leavePictureInPicture`, which the value listener calls once the engine
 * reports the end, brings that back.
 */
import type { ControllerState } from "../state/controller_state.ts";
import { setControlsEnabled } from "./controls_visibility.ts";

/** The frame around the player does the rest. */
export function setFullScreen(state: ControllerState, isFullScreen: boolean): void {
  state.isFullScreen.value = isFullScreen;
  state.postControllerEvent(isFullScreen ? "openFullscreen" : "hideFullscreen");
}

export async function canEnterPictureInPicture(state: ControllerState): Promise<boolean> {
  const videoController = state.requireVideoController();
  // Without a texture there is no player to ask about.
  if (videoController.textureId === null) return false;
  const isSupported = await videoController.ask((platform, id) => platform.isPictureInPictureSupported(id));
  return isSupported === true && !state.isFullScreen.peek();
}

export async function enablePictureInPicture(state: ControllerState): Promise<void> {
  if (!(await canEnterPictureInPicture(state))) return;
  const before = { isFullScreen: state.isFullScreen.peek(), controlsEnabled: state.controlsEnabled.peek() };
  state.beforePictureInPicture = before;
  // Off before the platform is asked, so that the controls are gone when the small window appears.
  setControlsEnabled(state, false);
  try {
    await state.requireVideoController().ask((platform, id) => platform.enablePictureInPicture(id));
  } catch (error) {
    // Nothing was entered, so only the controls have to be restored; the caller still gets the
    // error.
    setControlsEnabled(state, before.controlsEnabled);
    throw error;
  }
  setFullScreen(state, true);
  state.postEvent("pipStart");
}

export function leavePictureInPicture(state: ControllerState): void {
  const { isFullScreen, controlsEnabled } = state.beforePictureInPicture;
  state.postEvent("pipStop");
  if (!isFullScreen) setFullScreen(state, false);
  // Controls that were off before stay off.
  if (controlsEnabled) state.controlsEnabled.value = true;
}
