import { errorText, log } from "../../../shared/log.ts";
import type { ControllerState } from "../state/controller_state.ts";

/** An engine can shift its subtitles, but not stretch them: then the application places them itself. Never fails. */
export async function applySubtitleSync(state: ControllerState): Promise<void> {
  const delay = state.subtitleSpeedFactor.peek() === 1 ? state.subtitleOffset.peek() : 0;
  try {
    await state.videoController.peek()?.ask((platform, textureId) => platform.setSubtitleDelay(textureId, delay));
  } catch (error) {
    log(`Unable to apply subtitle synchronization to ${state.activeEngine.peek()}: ${errorText(error)}`);
  }
}
