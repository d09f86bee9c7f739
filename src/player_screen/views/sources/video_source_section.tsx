/*
 * Shows the source list in a side panel, closes it on a pick and has the mediaOptionsController
 * load that option.
 */
import { type PanelPlayer, showSidePanel } from "../../../player_kit/controls/panels/show_side_panel.tsx";
import { find } from "../../../services/registry.ts";
import { pick } from "../../../ui_kit/index.ts";
import { SourceList } from "./source_list.tsx";

/** Another source for what plays. Ends when the panel has closed. */
export function showVideoSourceSection(player: PanelPlayer): Promise<void> {
  return showSidePanel(player, {
    title: pick("Fuente de video", "Video source"),
    maxWidth: 460,
    content: ({ close }) => (
      <SourceList
        onPick={(option) => {
          // Loading is not awaited, so the returned promise follows the panel alone.
          close();
          void find("mediaOptionsController").loadPlayOption(option, false);
        }}
      />
    ),
  });
}
