import { type DialogOptions, type OverlayHandle, PillButton, pick, showDialog } from "../../ui_kit/index.ts";
import { darkColors } from "../controls/dark_colors.tsx";
import type { PanelPlayer } from "../controls/panels/show_side_panel.tsx";

/** As calm as the panels. */
export function dialogColors(): NonNullable<DialogOptions<unknown>["colors"]> {
  return {
    ...darkColors(),
    "--color-surface-container": "rgb(20 20 26)",
    "--color-surface-container-low": "rgb(38 38 47)",
    "--color-surface-container-high": "rgb(30 30 38)",
    "--color-surface-container-highest": "rgb(54 54 65)",
    "--color-on-surface": "#fff",
    "--color-outline-variant": "rgb(255 255 255 / 0.16)",
    "--text-muted": "rgb(255 255 255 / 0.72)",
  };
}

/** Over the film, whose controls stay in view. Null: closed without an answer. */
export function showPlayerDialog<T = void>(player: PanelPlayer, options: DialogOptions<T>): Promise<T | null> {
  return player.holdControlsDuring(() => showDialog<T>({ ...options, colors: dialogColors() }).result);
}

export function CancelButton({ dialog }: { readonly dialog: Pick<OverlayHandle<unknown>, "close"> }) {
  return <PillButton look="plain" label={pick("Cancelar", "Cancel")} onTap={() => dialog.close()} />;
}
