/*
 * Lists the available engines, marks the active one and switches to the one chosen. The new
 * preference is saved before the switch, and the earlier one is written back if either step fails.
 */
import { showChoicePanel } from "../../player_kit/controls/panels/show_side_panel.tsx";
import {
  playerEngineLabel,
  saveEnginePreference,
  type TarvixEngine,
} from "../../player_kit/settings/engine_preference.ts";
import { pick, reasonText, showSnackBar, VideoFileIcon } from "../../ui_kit/index.ts";
import { availableEngines } from "../controller/opening/engine_choice.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";

export function showEnginePanel(controller: TarvixController): Promise<void> {
  return showChoicePanel(controller, pick("Reproductor", "Player"), () =>
    availableEngines.map((engine) => ({
      icon: VideoFileIcon,
      label: playerEngineLabel(engine),
      detail: pick("Reproduce en la propia página", "Plays on the page itself"),
      isChosen: engine === controller.state.activeEngine.value,
      choose: () => void switchEngineFromPanel(controller, engine),
    })),
  );
}

/** A choice that fails isn't remembered. */
async function switchEngineFromPanel(controller: TarvixController, engine: TarvixEngine): Promise<void> {
  // Taken before anything is saved. It is the engine that was requested, which is a signal apart
  // from the active one that the panel marks.
  const before = controller.state.requestedEngine.peek();
  try {
    await saveEnginePreference(engine);
    await controller.switchEngine(engine);
  } catch (error) {
    // A failure of this write is swallowed, so the viewer still hears of the first error.
    await saveEnginePreference(before).catch(() => {});
    const text = pick("No se pudo cambiar el reproductor: ", "Unable to change player: ") + reasonText(error);
    // No message appears over a player that was disposed of during the switch.
    if (!controller.isDisposed) showSnackBar({ text });
  }
}
