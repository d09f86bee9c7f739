/*
 * Lays out the top of the player: the leading button, the titles with the torrent's status under
 * them, and then whatever buttons the chosen set passes as children.
 */
import type { ComponentChildren } from "preact";
import { LeadingButton } from "./bar_buttons.tsx";
import type { ControlsStateBase } from "./controls_state_base.ts";
import { TorrentStatusLine } from "./torrent_status_line.tsx";

interface TopBarProps {
  readonly controls: ControlsStateBase;
  /**
   * Null and an empty string are treated alike: no heading is drawn.
   */
  readonly title: string | null;
  readonly subtitle?: string | null;
  /** At its end. */
  readonly children: ComponentChildren;
}

export function TopBar({ controls, title, subtitle, children }: TopBarProps) {
  return (
    <header class="page-player__top">
      <LeadingButton controls={controls} />
      <div class="page-player__titles">
        {title && <h1>{title}</h1>}
        {subtitle && <p>{subtitle}</p>}
        <TorrentStatusLine controller={controls.controller} />
      </div>
      {children}
    </header>
  );
}
