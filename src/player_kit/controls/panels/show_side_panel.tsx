import type { ComponentChildren } from "preact";
import { CloseIcon, type OverlayHandle, pick, showBottomSheet } from "../../../ui_kit/index.ts";
import { DarkColors } from "../dark_colors.tsx";
import { IconButton } from "../icon_button.tsx";
import { type Choice, Choices } from "./choices.tsx";
import "../look.css";
import "./side_panel.css";
import "./show_side_panel.css";

/** The player that a panel belongs to. */
export interface PanelPlayer {
  holdControlsDuring<T>(action: () => Promise<T>): Promise<T>;
}

export interface SidePanelOptions {
  readonly title?: string;
  /** In the place of the title, which then is only read out. */
  readonly heading?: () => ComponentChildren;
  /** Default 900. */
  readonly maxWidth?: number;
  /** For a look of its own. */
  readonly class?: string;
  /** Drawn anew when a signal that it reads changes. */
  readonly content: (panel: OverlayHandle<void>) => ComponentChildren;
}

/** Slides up over the film, and keeps the controls in view. Ends when it has closed. */
export function showSidePanel(player: PanelPlayer, options: SidePanelOptions): Promise<void> {
  const { title, heading, maxWidth = 900, content } = options;
  return player.holdControlsDuring(async () => {
    const label = title ?? pick("Ajustes del reproductor", "Player settings");
    const panel = showBottomSheet({
      label,
      maxWidth,
      barrierColor: "rgb(0 0 0 / 0.54)",
      class: `player-sheet player-look ${options.class ?? ""}`,
      content: (panel) => (
        <DarkColors>
          <header class="player-sheet__header">
            {heading?.() ?? <h2>{title}</h2>}
            <IconButton icon={CloseIcon} size={20} label={pick("Cerrar", "Close")} press={() => panel.close()} />
          </header>
          {content(panel)}
        </DarkColors>
      ),
    });
    await panel.result;
  });
}

/** A panel of lines; the one that is chosen closes it first. */
export function showChoicePanel(
  player: PanelPlayer,
  title: string | undefined,
  choices: () => readonly Choice[],
): Promise<void> {
  const closing = (panel: OverlayHandle<void>) =>
    choices().map((choice) => ({
      ...choice,
      choose() {
        panel.close();
        choice.choose();
      },
    }));
  return showSidePanel(player, { title, maxWidth: 460, content: (panel) => <Choices choices={closing(panel)} /> });
}
