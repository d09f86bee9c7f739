import { dialogColors } from "../../../player_kit/controls/dark_colors.tsx";
import type { PanelPlayer } from "../../../player_kit/controls/panels/show_side_panel.tsx";
import { type DialogOptions, showDialog } from "../../../ui_kit/index.ts";

/** Over the film, whose controls stay in view. Null: closed without an answer. */
export function showPlayerDialog<T = void>(player: PanelPlayer, options: DialogOptions<T>): Promise<T | null> {
  return player.holdControlsDuring(() => showDialog<T>({ ...options, colors: dialogColors() }).result);
}
