import { type DialogOptions, showDialog } from "../../ui_kit/index.ts";
import { dialogColors } from "../controls/dark_colors.tsx";
import type { PanelPlayer } from "../controls/panels/show_side_panel.tsx";

/** Over the film, whose controls stay in view. Null: closed without an answer. */
export function showPlayerDialog<T = void>(player: PanelPlayer, options: DialogOptions<T>): Promise<T | null> {
  return player.holdControlsDuring(() => showDialog<T>({ ...options, colors: dialogColors() }).result);
}
