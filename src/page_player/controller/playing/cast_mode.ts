/*
 * Notes the cast mode in the state, then asks the platform to follow; a refusal is logged and the
 * noted mode stays.
 */
import { errorText, log } from "../../../shared/log.ts";
import type { ControllerState } from "../state/controller_state.ts";

export function setCastMode(state: ControllerState, isOn: boolean): void {
  state.castModeEnabled = isOn;
  state.videoController
    .peek()
    ?.ask((platform, textureId) => (isOn ? platform.enableCast(textureId) : platform.disableCast(textureId)))
    .catch((error) => log(`Unable to change the cast mode: ${errorText(error)}`));
}
