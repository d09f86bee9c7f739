/*
 * Offers a fixed list of speeds and sets the chosen one on the controller.
 */
import { showChoicePanel } from "../../player_kit/controls/panels/show_side_panel.tsx";
import type { TarvixController } from "../controller/tarvix_controller.ts";

const speeds = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 1.75, 2];

/** The speed holds for this film only. */
export function showSpeedPanel(controller: TarvixController): Promise<void> {
  const title = controller.state.translations.peek().playbackSpeedText;
  return showChoicePanel(controller, title, () => {
    // The mark follows the speed that the player reports; one that isn't in the list marks
    // nothing.
    const { speed: current } = controller.displayValue.value;
    // Whole speeds get one decimal: 1 reads "1.0 x", while 1.25 stays "1.25 x".
    return speeds.map((speed) => ({
      label: `${Number.isInteger(speed) ? speed.toFixed(1) : speed} x`,
      isChosen: speed === current,
      choose: () => void controller.setSpeed(speed),
    }));
  });
}
