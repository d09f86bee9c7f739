import type { ComponentChildren } from "preact";
import { CloseIcon, type OverlayHandle, pick, showBottomSheet } from "../../../ui_kit/index.ts";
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
  /** Drawn anew when a signal that it reads changes. */
  readonly content: (panel: OverlayHandle<void>) => ComponentChildren;
}

/** Slides up over the film, and keeps the controls in view. Ends when it has closed. */
export function showSidePanel(player: PanelPlayer, { title, content }: SidePanelOptions): Promise<void> {
  return player.holdControlsDuring(async () => {
    const label = title ?? pick("Ajustes del reproductor", "Player settings");
    const panel = showBottomSheet({
      label,
      maxWidth: 900,
      barrierColor: "rgb(0 0 0 / 0.54)",
      class: "player-sheet player-look",
      content: (panel) => (
        <>
          <header class="player-sheet__header">
            <h2>{title}</h2>
            <IconButton icon={CloseIcon} size={20} label={pick("Cerrar", "Close")} press={() => panel.close()} />
          </header>
          {content(panel)}
        </>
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
  return showSidePanel(player, { title, content: (panel) => <Choices choices={closing(panel)} /> });
}
