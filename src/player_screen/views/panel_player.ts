import type { PanelPlayer } from "../../player_kit/controls/panels/show_side_panel.tsx";
import type { PlayerPageController } from "../page/player_page_controller.ts";

/** The full-screen player holds its own controls. */
export function panelPlayerOf({ controller }: PlayerPageController): PanelPlayer {
  return controller.peek() ?? { holdControlsDuring: (action) => action() };
}
